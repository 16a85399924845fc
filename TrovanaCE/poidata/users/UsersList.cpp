#include "poidata/users/UsersList.h"

#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "poidata/search/PoiIcons.h"

namespace {

UsersList* published = nullptr;

template <class Users, class Value>
UserRecord* FindUser(Users users, const Value& value, auto member) {
  const auto found = std::ranges::find(users, value, member);
  return found == users.end() ? nullptr : &*found;
}

}  // namespace

UsersList* GetUsersList() { return published; }
void PublishUsersList(UsersList* users) { published = users; }

UsersList::~UsersList() { Clear(); }

bool UsersList::KeyLess::operator()(std::u16string_view a, std::u16string_view b) const {
  return WStringICmp(a, b) < 0;
}

// ---- Looking up

UserRecord* UsersList::FindByKey(std::u16string_view key) {
  const auto found = users_.find(key);
  return found == users_.end() ? nullptr : &found->second;
}

UserRecord* UsersList::FindById(int32_t id) { return FindUser(Users(), id, &UserRecord::id); }

UserRecord* UsersList::FindByNickname(std::u16string_view nickname) {
  return FindUser(Users(), nickname, &UserRecord::nickname);
}

std::vector<UserHit> UsersList::FindNear(GeoPoint centre, double radiusKm) const {
  const double radiusM = radiusKm * 1000, cosLat = std::cos(centre.lat * kRadPerDeg);
  std::vector<UserHit> hits;
  for (const UserRecord& user : Users()) {
    const double distanceSqM = GeoDistanceSqM(centre, user.report.point, cosLat);
    if (distanceSqM < radiusM * radiusM)
      hits.push_back({user.report.point, distanceSqM, user.id, user.report.shownTime});
  }
  std::ranges::sort(hits, {}, &UserHit::distanceSqM);
  return hits;
}

std::u16string UsersList::GetAvatarImageKey(int markerKind) {
  return GetPoiIconKey(FormatWide(u"MON_%02d", markerKind));
}

// ---- Changing

UserRecord* UsersList::AddUser(std::u16string_view name, std::u16string_view key, std::u16string_view group,
                               Arrival arrival) {
  if (name.empty() || key.empty()) return nullptr;
  if (arrival == kReplaceOnce && !std::exchange(wasReplaced_, true)) Clear();
  const auto [entry, isNew] = users_.try_emplace(std::u16string(key));
  UserRecord& user = entry->second;
  if (!isNew) return &user;
  user.name = name;
  user.key = key;
  user.group = group;
  isModified_ = true;
  observers_.CallEach([&](UsersListObserver& observer) { observer.OnUserAdded(user); });
  return &user;
}

bool UsersList::RemoveById(int32_t id) {
  UserRecord* user = FindById(id);
  if (!user) return false;
  observers_.CallEach([&](UsersListObserver& observer) { observer.OnUserRemoved(*user); });
  users_.erase(users_.find(user->key));
  isModified_ = true;
  return true;
}

void UsersList::Clear() {
  for (UserRecord& user : Users())
    observers_.CallEach([&](UsersListObserver& observer) { observer.OnUserRemoved(user); });
  users_.clear();
  isModified_ = true;
}

UserRecord* UsersList::SetOwnLogin(std::u16string_view login) {
  ownLogin_ = login;
  observers_.CallEach([&](UsersListObserver& observer) { observer.OnOwnUserSet(FindOwn()); });
  return FindOwn();
}

UserRecord* UsersList::UpdatePositionByKey(std::u16string_view key, const PositionReport& report) {
  return SetPosition(FindByKey(key), report);
}

UserRecord* UsersList::UpdatePositionById(int32_t id, const PositionReport& report) {
  return SetPosition(FindById(id), report);
}

bool UsersList::SetUserItems(std::u16string_view key, std::vector<EventRecord> items) {
  UserRecord* user = FindByKey(key);
  if (user) user->items = std::move(items);
  return user != nullptr;
}

UserRecord* UsersList::SetPosition(UserRecord* user, const PositionReport& report) {
  if (!user) return nullptr;
  user->report = report;
  for (WatchedZone& watched : user->watchedZones) CheckZone(*user, watched);
  observers_.CallEach([&](UsersListObserver& observer) { observer.OnUserPositionUpdated(*user); });
  return user;
}

void UsersList::CheckZone(UserRecord& user, WatchedZone& watched) {
  const Zone* zone = zones_.Find(watched.name);
  const bool isAlert = watched.kind == WatchedZone::kAlert;
  const bool isInside =
      zone && zone->Contains({user.report.point.lon * kRadPerDeg, user.report.point.lat * kRadPerDeg});
  const bool isViolated = zone && isInside == isAlert;
  if (std::exchange(watched.isViolated, isViolated) == isViolated || !zone || !zoneObserver_) return;
  if (isAlert) {
    isInside ? zoneObserver_->OnAlertZoneEntered(user, *zone) : zoneObserver_->OnAlertZoneLeft(user, *zone);
  } else {
    isInside ? zoneObserver_->OnStayZoneReentered(user, *zone) : zoneObserver_->OnStayZoneLeft(user, *zone);
  }
}
