#include "ObjectClasses.h"

#include <stdexcept>

namespace {

// These are the flags of the categories. A place is shown on the map and found by searches, and the user may have it
// announced.
constexpr char kPlace[] = "0b1010001";
// Signs and cameras are also announced on the road, with their distance. Signs come with a check of the car's speed.
constexpr char kSign[] = "0b110110001";
constexpr char kCamera[] = "0b110110001";
constexpr char kShown[] = "0b10000";

// These are the scale denominators up to which icons are shown.
constexpr uint32_t kOnFoot = 8000;  // The camera that follows the car never comes so close.
constexpr uint32_t kNear = 12000;
constexpr uint32_t kTown = 30000;
constexpr uint32_t kCity = 60000;  // Beyond it an icon would cover the name of its town.
constexpr uint32_t kRegion = 120000;

constexpr ObjectClass kFood[] = {{"RESTAU", "Restaurant", 18101, kOnFoot},
                                 {"CAFE__", "Café", 18102, kOnFoot},
                                 {"PUB___", "Pub", 18103, kOnFoot},
                                 {"BAKERY", "Bakery", 18104, kOnFoot}};
constexpr ObjectClass kCar[] = {{"FUEL__", "Fuel station", 18201, kTown},
                                {"CHARGE", "Charging station", 18202, kTown},
                                {"PARKIN", "Parking", 18203, kOnFoot},
                                {"GARAGE", "Garage", 18204, kOnFoot}};
constexpr ObjectClass kTravel[] = {{"STATIO", "Railway station", 18301, kRegion},
                                   {"BUSSTN", "Bus station", 18302, kTown},
                                   {"HARBOR", "Harbour", 18303, kRegion},
                                   {"AIRPRT", "Airport", 18304, kRegion}};
constexpr ObjectClass kSleep[] = {
    {"HOTEL_", "Hotel", 18401, kTown}, {"HOSTEL", "Hostel", 18402, kOnFoot}, {"CAMPNG", "Camp site", 18403, kTown}};
constexpr ObjectClass kShops[] = {{"MARKET", "Supermarket", 18501, kOnFoot},
                                  {"SHOP__", "Shop", 18502, kOnFoot},
                                  {"BANK__", "Bank", 18503, kOnFoot},
                                  {"POST__", "Post office", 18504, kOnFoot}};
constexpr ObjectClass kHelp[] = {
    {"HOSPIT", "Hospital", 18601, kCity}, {"PHARMA", "Pharmacy", 18602, kOnFoot}, {"POLICE", "Police", 18603, kTown}};
constexpr ObjectClass kSights[] = {{"MUSEUM", "Museum", 18701, kTown},         {"CASTLE", "Castle", 18702, kRegion},
                                   {"CHURCH", "Church", 18703, kOnFoot},       {"VIEWPT", "Viewpoint", 18704, kTown},
                                   {"THEATR", "Theatre", 18705, kOnFoot},      {"SCHOOL", "School", 18706, kOnFoot},
                                   {"SPORTS", "Sports ground", 18707, kOnFoot}};
// The program gives these codes to the places that users create or import.
constexpr ObjectClass kOwn[] = {{"MYPLAC", "My place", 18888, kRegion}, {"IMPORT", "Imported place", 18000, kRegion}};
constexpr ObjectCategory kPlaces[] = {{"CAR___", "For the car", kPlace, '1', kCar},
                                      {"FOOD__", "Food and drink", kPlace, '1', kFood},
                                      {"TRAVEL", "Travel", kPlace, '1', kTravel},
                                      {"SLEEP_", "Places to stay", kPlace, '1', kSleep},
                                      {"SHOPS_", "Shops and services", kPlace, '1', kShops},
                                      {"HELP__", "Help", kPlace, '1', kHelp},
                                      {"SIGHTS", "Sights and leisure", kPlace, '1', kSights},
                                      {"OWN___", "My places", kPlace, '1', kOwn}};

constexpr ObjectClass kLimits[] = {{"SPD005", "Limit 5", 17005, kNear},   {"SPD010", "Limit 10", 17010, kNear},
                                   {"SPD015", "Limit 15", 17015, kNear},  {"SPD020", "Limit 20", 17020, kNear},
                                   {"SPD025", "Limit 25", 17025, kNear},  {"SPD030", "Limit 30", 17030, kNear},
                                   {"SPD035", "Limit 35", 17035, kNear},  {"SPD040", "Limit 40", 17040, kNear},
                                   {"SPD045", "Limit 45", 17045, kNear},  {"SPD050", "Limit 50", 17050, kNear},
                                   {"SPD060", "Limit 60", 17060, kNear},  {"SPD070", "Limit 70", 17070, kNear},
                                   {"SPD080", "Limit 80", 17080, kNear},  {"SPD090", "Limit 90", 17090, kNear},
                                   {"SPD100", "Limit 100", 17100, kNear}, {"SPD110", "Limit 110", 17110, kNear},
                                   {"SPD120", "Limit 120", 17120, kNear}, {"SPD130", "Limit 130", 17130, kNear}};
constexpr ObjectClass kBans[] = {{"OBGONZ", "No overtaking", 17201, kNear}};
constexpr ObjectClass kDangers[] = {{"BUMPSP", "Speed bump", 17301, kNear},
                                    {"DNGMHV", "Dangerous junction", 17302, kNear}};
// The drive panel shows these, so they have no icon at any scale.
constexpr ObjectClass kLanes[] = {{"TRLMAN", "Lanes", 17401, 0}};
constexpr ObjectCategory kSigns[] = {{"LIMITS", "Speed limits", kSign, '2', kLimits},
                                     {"BANS__", "Bans", kSign, '2', kBans},
                                     {"DANGER", "Dangers", kSign, '3', kDangers},
                                     {"TRLMAN", "Lanes", "0b10010001", '1', kLanes}};

constexpr ObjectClass kRadars[] = {{"RADAR1", "Speed camera", 18058, kTown},
                                   {"RADAR2", "Average speed check", 18059, kTown},
                                   {"RADAR3", "Camera at traffic lights", 18060, kTown}};
constexpr ObjectCategory kCameras[] = {{"RADAR_", "Speed cameras", kCamera, '2', kRadars}};

// These are the events that drivers report. Their codes are those of the online service.
constexpr ObjectClass kReportKinds[] = {{"DPOI_1", "Radar", 1, kRegion},       {"DPOI_2", "Patrol", 2, kRegion},
                                        {"DPOI_3", "Bad road", 3, kRegion},    {"DPOI_4", "Accident", 4, kRegion},
                                        {"DPOI_5", "Closed road", 5, kRegion}, {"DPOI_6", "Tow truck", 6, kRegion},
                                        {"DPOI_7", "Danger", 7, kRegion}};
constexpr ObjectCategory kReports[] = {{"DPOI__", "Reports", kShown, '2', kReportKinds}};

constexpr ObjectClass kNoteKinds[] = {{"NOTE__", "Message", 0, kRegion}};
constexpr ObjectCategory kNotes[] = {{"NOTES_", "Messages", kShown, '1', kNoteKinds}};

constexpr ObjectClass kOfferKinds[] = {{"OFFER_", "Offer", 1, kRegion}};
constexpr ObjectCategory kOffers[] = {{"OFFERS", "Offers", kShown, '1', kOfferKinds}};

// Other users are shown by their state: codes from 0 are for men, and codes from 10 for women.
constexpr ObjectClass kUserKinds[] = {{"MON_00", "Friend", 0, kRegion},
                                      {"MON_01", "Friend", 1, kRegion},
                                      {"MON_02", "Friend", 2, kRegion},
                                      {"MON_03", "Friend", 3, kRegion},
                                      {"MON_10", "Friend on the way", 10, kRegion},
                                      {"MON_11", "Friend on the way", 11, kRegion},
                                      {"MON_12", "Friend on the way", 12, kRegion},
                                      {"MON_13", "Friend on the way", 13, kRegion}};
constexpr ObjectCategory kUsers[] = {{"MONOBJ", "Friends", kShown, '2', kUserKinds}};

constexpr ObjectTopic kTopics[] = {{"GeneralPOI", kPlaces}, {"TrafficSign", kSigns}, {"Radars", kCameras},
                                   {"DinPoi", kReports},    {"TextDPoi", kNotes},    {"AdvDinPoi", kOffers},
                                   {"MonObj", kUsers}};

using enum ObjectAttribute::Type;
constexpr ObjectAttribute kAttributes[] = {
    {kNameAttribute, "NAME", kText}, {201, "LABELS", kText},     {202, "FULNAM", kText},
    {203, "POITYP", kText},          {204, "POICAT", kText},     {205, "TERNAM", kText},
    {206, "REGNAM", kText},          {207, "TWNNAM", kText},     {208, "DSTNAM", kText},
    {209, "STRNAM", kText},          {210, "NUMBER", kText},     {211, "PHONES", kText},
    {212, "FAXNUM", kText},          {213, "WEBPGE", kText},     {214, "EMAILS", kText},
    {215, "OPTIME", kText},          {216, "INFORM", kText},     {217, "OBJUSG", kInteger},
    {218, "RATING", kFloat},         {219, "HEIGHT", kDouble},   {220, "PAYING", kList},
    {102, "LANES_", kText},          {1705, "DIRECA", kInteger}, {1706, "LENGTA", kInteger},
    {1707, "DIRECB", kInteger},      {1708, "LENGTB", kInteger}, {1709, "SPEED_", kInteger},
    {1713, "CAMTYP", kInteger}};

}  // namespace

const std::span<const ObjectTopic> kObjectTopics = kTopics;
const std::span<const ObjectAttribute> kObjectAttributes = kAttributes;

uint16_t AttributeOf(std::string_view acronym) {
  for (const ObjectAttribute& attribute : kAttributes) {
    if (attribute.acronym == acronym) return attribute.code;
  }
  throw std::logic_error("No such attribute: " + std::string(acronym));
}
