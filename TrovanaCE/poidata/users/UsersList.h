// The user's contacts, by their keys in any case. The online client fills it, and the map and the screens read it.
//
// A record keeps its address until it is removed. The service may remove one whenever a screen is open, so a screen keeps
// the id and looks the record up again. Core thread only.
#pragma once

#include <map>
#include <ranges>
#include <span>

#include "core/Listeners.h"
#include "poidata/users/UserRecord.h"
#include "poidata/users/ZonesStore.h"

// An observer must not add or remove users while it is being notified.
class UsersListObserver {
public:
  virtual ~UsersListObserver() = default;
  virtual void OnUserAdded(UserRecord&) {}
  virtual void OnUserRemoved(UserRecord&) {}  // The record still exists during the call.
  virtual void OnUserPositionUpdated(UserRecord&) {}
  virtual void OnOwnUserSet(UserRecord*) {}
};

class ZoneObserver {
public:
  virtual ~ZoneObserver() = default;
  virtual void OnStayZoneReentered(UserRecord&, const Zone&) = 0;
  virtual void OnStayZoneLeft(UserRecord&, const Zone&) = 0;
  virtual void OnAlertZoneEntered(UserRecord&, const Zone&) = 0;
  virtual void OnAlertZoneLeft(UserRecord&, const Zone&) = 0;
};

struct UserHit {
  GeoPoint point;
  double distanceSqM = 0;
  int32_t id = 0;
  double shownTime = 0;
};

class UsersList {
public:
  enum Arrival { kMerge, kReplaceOnce };

  explicit UsersList(const ZonesStore& zones) : zones_(zones) {}
  ~UsersList();
  UsersList(const UsersList&) = delete;
  UsersList& operator=(const UsersList&) = delete;

  // ---- Looking up. Each answers null when there is no such user.
  auto Users() { return std::views::values(users_); }  // They come in the order of their keys.
  auto Users() const { return std::views::values(users_); }
  bool IsEmpty() const { return users_.empty(); }
  UserRecord* FindByKey(std::u16string_view key);
  UserRecord* FindById(int32_t id);
  UserRecord* FindByNickname(std::u16string_view nickname);  // Case counts.
  UserRecord* FindOwn() { return FindByKey(ownLogin_); }
  // Finds the users within the radius, and sorts them nearest first.
  std::vector<UserHit> FindNear(GeoPoint centre, double radiusKm) const;
  // The skin's image for a marker kind; empty when the skin has none.
  static std::u16string GetAvatarImageKey(int markerKind);

  // ---- Changing
  // Returns the record of the key, new or existing, or null without a name or a key. The first kReplaceOnce clears the
  // list, and so does the first one after ReplaceWithNext.
  UserRecord* AddUser(std::u16string_view name, std::u16string_view key, std::u16string_view group,
                      Arrival arrival = kMerge);
  void ReplaceWithNext() { wasReplaced_ = false; }
  bool RemoveById(int32_t id);
  void Clear();
  UserRecord* SetOwnLogin(std::u16string_view login);
  UserRecord* UpdatePositionByKey(std::u16string_view key, const PositionReport& report);
  UserRecord* UpdatePositionById(int32_t id, const PositionReport& report);
  bool SetUserItems(std::u16string_view key, std::vector<EventRecord> items);
  // True once a user has been added or removed.
  bool IsModified() const { return isModified_; }

  // ---- Watching
  [[nodiscard]] Subscription AddObserver(UsersListObserver& observer) { return observers_.Add(observer); }
  void SetZoneObserver(ZoneObserver* observer) { zoneObserver_ = observer; }

private:
  struct KeyLess {
    using is_transparent = void;
    bool operator()(std::u16string_view a, std::u16string_view b) const;
  };
  UserRecord* SetPosition(UserRecord* user, const PositionReport& report);
  void CheckZone(UserRecord& user, WatchedZone& watched);

  const ZonesStore& zones_;
  std::map<std::u16string, UserRecord, KeyLess> users_;
  std::u16string ownLogin_;
  Listeners<UsersListObserver> observers_;
  ZoneObserver* zoneObserver_ = nullptr;
  bool isModified_ = false;
  bool wasReplaced_ = false;
};

// Writes the list as text for other tools; nothing reads it back. A list that was never modified writes nothing.
[[nodiscard]] bool SaveLogins(const UsersList& users, std::u16string_view path);

// The program's own list, for the folders below the online client. Null while there is no client.
UsersList* GetUsersList();
void PublishUsersList(UsersList* users);
