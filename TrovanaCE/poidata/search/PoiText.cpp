#include "poidata/search/PoiText.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "poidata/search/ChartLayers.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace {

std::u16string JoinValueNames(const std::vector<uint16_t>& codes,
                              const std::map<int32_t, TrDictionary::ValueName>& names) {
  std::u16string text;
  for (const uint16_t code : codes) {
    const auto found = names.find(code);
    if (found == names.end()) continue;
    text = JoinWithComma(text, Localize(u'@' + std::u16string(found->second.acronym), found->second.name));
  }
  return text;
}

}  // namespace

PoiText::PoiText(const MapObjectSet& set, ObjectHandle object) : dictionary_(GetSetDictionary(set)) {
  if (!set.GetObjectText(object, text_)) dictionary_ = nullptr;
}

uint16_t PoiText::CodeOf(std::u16string_view acronym) const {
  return dictionary_->GetCode(dictionary_->FindAttrDefByAcron(acronym));
}

const AttributeValue::Value* PoiText::Find(int32_t code) const {
  const auto attribute = std::ranges::find(text_.attributes, code, &AttributeValue::code);
  return attribute == text_.attributes.end() ? nullptr : &attribute->value;
}

std::u16string PoiText::Get(std::u16string_view acronym) const {
  const AttributeValue::Value* value = dictionary_ ? Find(CodeOf(acronym)) : nullptr;
  if (!value) return {};
  if (const auto* words = std::get_if<std::u16string>(value)) return *words;
  if (const auto* whole = std::get_if<int32_t>(value)) return FormatWide(u"%d", *whole);
  if (const auto* number = std::get_if<float>(value)) return FormatWide(u"%f", double{*number});
  if (const auto* number = std::get_if<double>(value)) return FormatWide(u"%f", *number);
  const auto* codes = std::get_if<std::vector<uint16_t>>(value);
  return codes ? JoinValueNames(*codes, dictionary_->GetAttrList(acronym)) : std::u16string();
}

std::u16string PoiText::GetTypeName() const {
  return dictionary_ ? GetDisplayName(*dictionary_, dictionary_->FindObjByCode(text_.code)) : std::u16string();
}

std::u16string PoiText::GetName() const {
  const AttributeValue::Value* value = dictionary_ ? Find(dictionary_->GetHeaderLabel()) : nullptr;
  const auto* name = std::get_if<std::u16string>(value);
  return name && !name->empty() ? *name : GetTypeName();
}

std::u16string PoiText::GetStreetLine() const {
  const std::u16string street = Get(u"STRNAM");
  return street.empty() ? street : JoinWithComma(street, Get(u"NUMBER"));
}

int32_t PoiText::GetUsage() const { return dictionary_ ? text_.FindNumber(CodeOf(kUsageAttribute), 0) : 0; }

std::u16string GetDisplayName(const TrDictionary& dictionary, int32_t node) {
  const std::u16string name(dictionary.GetName(node)), acronym(dictionary.GetAcron(node));
  return acronym.empty() ? name : Localize(u'@' + acronym, name);
}

std::u16string JoinWithComma(std::u16string_view first, std::u16string_view second) {
  return std::u16string(first).append(first.empty() || second.empty() ? u"" : u", ").append(second);
}

std::u16string FormatDistance(int32_t distanceM, std::u16string_view text) {
  if (distanceM < 0) return std::u16string(text);
  const std::u16string number = distanceM < 1000    ? FormatWide(u"%d", distanceM / 10 * 10)
                                : distanceM < 10000 ? FormatWide(u"%d.%d", distanceM / 1000, distanceM / 100 % 10)
                                                    : FormatWide(u"%d", distanceM / 1000);
  const std::u16string distance = number + u' ' + Localize(distanceM < 1000 ? u"@distance_M" : u"@distance_KM");
  return text.empty() ? distance : FormatWide(u"%s (%s)", text, distance);
}
