#include "MakeDefaults.h"

#include "TrUtils/IniStore.h"
#include "TrUtils/Paths.h"
#include "TrUtils/UtilFile.h"
#include "platform/Files.h"

namespace {

constexpr std::string_view kDevice = "screen=1000x600\n";

}  // namespace

bool WriteDefaults() {
  platform::DeleteFile(ProgramPath(u"default.ini"));  // its time tells how old the device is
  IniOpen(u"default.ini");
  IniSetString(u"programver", u"7.3.0");
  IniSetInt(u"language_id", 'e' << 8 | 'n');
  IniSetBool(u"subset_startmenu", false);
  if (!IniSave()) return false;
  // The device's owner may have changed it.
  FileRecord known;
  return GetFileRecord(u"\\device.ini", known) || WriteWholeFile(u"\\device.ini", kDevice.data(), kDevice.size());
}
