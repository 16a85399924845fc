#include "device/MakeDefaults.h"

#include "TrUtils/files/IniStore.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "packer/XmlText.h"
#include "platform/Files.h"

namespace {

constexpr std::string_view kDevice = "screen=1000x600\nCOM1=loop:\\Navi\\standing.nmea\n";

constexpr std::string_view kHotKeys = R"(1|HotKeys|65001
4D "@ic_menu" "@mainscreens" "mainscreens"
)";

constexpr std::string_view kQuickMenu = R"(1|QM|65001
"@mi_address" "@ic_town" "address"
"@mi_POI" "@ic_cup" "POI"
"@mi_bookmarks" "@ic_star" "bookmarks"
"@mi_last10" "@ic_clock" "last10"
"@mi_route_view" "@ic_eye" "route_view"
"@mi_route_off" "@ic_delete" "route_off"
"@qm_mute" "@ic_mute" "mute"
"@palette" "@ic_moon" "palette"
)";

// Without this file a map that speed has laid flat would never tilt again, and a fast car would see a whole region.
constexpr std::string_view kAutoScale = R"(<autoscale>
  <auto_scale MaxScale="150000" SpeedZoomOutModeKmH="70"/>
  <scale_2D_3D SpeedToSwitchOn3DKmh="50" SpeedToSwitchOff3DKmh="30"/>
  <scale_3D_2D SpeedToSwitchOn2DKmh="75" SpeedToSwitchOff2DKmh="55"/>
</autoscale>
)";

// An existing file is kept, because the device's owner may have changed it.
bool WriteUnlessThere(std::u16string_view path, std::string_view content) {
  FileRecord known;
  return GetFileRecord(path, known) || WriteWholeFile(path, content.data(), content.size());
}

}  // namespace

bool WriteDefaults() {
  platform::DeleteFile(ProgramPath(u"default.ini"));  // The time of this file tells how old the demo device is.
  IniOpen(u"default.ini");
  IniSetString(u"programver", u"7.3.0");
  IniSetInt(u"language_id", 'e' << 8 | 'n');
  IniSetBool(u"subset_startmenu", false);
  // The map tilts by itself, so the two buttons for that, which would hide the road, are switched off.
  constexpr int kQuickMenuReportsAndZoom = 0b111;
  IniSetInt(u"s_view", kQuickMenuReportsAndZoom);
  // Figures along every road can't be read while driving.
  constexpr int kTrafficInColours = 1;
  IniSetInt(u"rs_jamsview", kTrafficInColours);
  IniSetInt(u"ViewWarnPanel", 1);
  IniSetInt(u"subset_warn_POI", 0);
  // The receiver is a recording, so its time must not set the clock. Its port is preset, which spares the user a port
  // scan.
  constexpr int kChoiceOf4800Baud = 2;
  IniSetInt(u"subset_COM_port", 1);
  IniSetInt(u"subset_COM_speed", kChoiceOf4800Baud);
  IniSetBool(u"subset_sync_gps", false);
  return IniSave() && WriteUnlessThere(u"\\device.ini", kDevice) && WriteUnlessThere(u"\\nav.ini", "TrovanaCE\n") &&
         WriteUnlessThere(ProgramPath(u"HotKeys.dat"), kHotKeys) &&
         WriteUnlessThere(ProgramPath(u"autoscale.xml"), XmlBytes(kAutoScale)) &&
         WriteUnlessThere(ProgramPath(u"QM.dat"), kQuickMenu);
}
