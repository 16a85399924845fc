#include "style/ParamXml.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"

bool ParamXml::Load(std::u16string_view path) {
  tree_.Clear();
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(path, bytes)) return false;
  return Parse(Utf16Text(bytes), path);
}

bool ParamXml::Parse(std::u16string_view text, std::u16string_view nameForLog) {
  tree_.Clear();
  int32_t line = 0;
  if (tree_.ParseText(text, kDocument, &line) && !tree_.Empty() && tree_.BuildIndex() && tree_.Compact()) return true;
  tree_.Clear();
  LogPrintf("'%s' is damaged: line %d", WcsToMb(nameForLog).c_str(), line);
  return false;
}

double ParamXml::ReadParamDouble(std::u16string_view section, std::u16string_view key, double byDefault, double minimum,
                                 double maximum) const {
  double value = 0;
  return GetParam(section, key, value) ? std::min(std::max(value, minimum), maximum) : byDefault;
}

uint32_t ParamXml::ReadParamUInt(std::u16string_view section, std::u16string_view key, uint32_t byDefault,
                                 uint32_t minimum, uint32_t maximum) const {
  double number = 0;
  if (!GetParam(section, key, number)) return byDefault;
  // Hexadecimal numbers with the highest bit set arrive as negative ones.
  const uint32_t value = number < 0 ? static_cast<uint32_t>(WrapCast(number)) : SaturateCast<uint32_t>(number);
  return std::min(std::max(value, minimum), maximum);
}

bool ParamXml::GetParam(std::u16string_view section, std::u16string_view key, double& value) const {
  const std::u16string_view text = GetParamText(section, key);
  if (!text.data()) return false;
  value = text.starts_with(u"0x") ? static_cast<int32_t>(WcsHexToUInt(text)) : WcsToDouble(text);
  return true;
}

std::u16string_view ParamXml::GetParamText(std::u16string_view section, std::u16string_view key) const {
  return key.empty() ? std::u16string_view() : tree_.Value(tree_.FindByPath(kDocument, section, key));
}
