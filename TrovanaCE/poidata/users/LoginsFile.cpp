// The users list as text: the number of users, then twelve lines for each, in the order of their names.
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "poidata/users/UsersList.h"

namespace {

// Names come from other users, and a line break in one would shift all lines behind it.
std::u16string Line(std::u16string_view text) { return CleanField(text, u"") + u'\n'; }

std::u16string ZonesLine(const UserRecord& user, WatchedZone::Kind kind) {
  std::u16string names;
  for (const WatchedZone& zone : user.watchedZones) {
    if (zone.kind == kind) names += zone.name + u',';
  }
  return Line(names);
}

std::u16string UserLines(const UserRecord& user) {
  return Line(user.name) + Line(user.key) + Line(user.group) + ZonesLine(user, WatchedZone::kAlert) +
         ZonesLine(user, WatchedZone::kStay) +
         FormatWide(u"%d:%d\n%d:%d\n%d\n%d\n%d\n%d\n%d\n", user.pollFrom.hour, user.pollFrom.minute, user.pollTo.hour,
                    user.pollTo.minute, user.isPollDisabled, user.writeTrack, user.id, user.myPermissions,
                    user.permissionMask);
}

}  // namespace

bool SaveLogins(const UsersList& users, std::u16string_view path) {
  if (!users.IsModified()) return true;
  std::vector<const UserRecord*> sorted;
  for (const UserRecord& user : users.Users()) sorted.push_back(&user);
  std::ranges::stable_sort(sorted, {}, &UserRecord::name);
  std::u16string text = FormatWide(u"%d\n", sorted.size());
  for (const UserRecord* user : sorted) text += UserLines(*user);
  return WriteUtf16File(text, path);
}
