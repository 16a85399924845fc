// Keeps the users of the community: their contacts, permissions, positions and mail.
//
// A user is created when their login is first named. A position is sent only to those whom its owner has granted
// permission, and only while reports come. Only one thread at a time may call it.
#pragma once

#include <deque>
#include <map>

#include "navserv/community/PlayedFriend.h"
#include "poidata/users/UserRecord.h"

namespace navserv {

class People {
public:
  // Adds the simulated friends to the visitor's contacts, once.
  void Welcome(const Visit& visit, std::span<const Row> friends);
  void Handle(Visit& visit, const OnlineMessage& message);
  // Adds the positions of the visitor's contacts to the answer.
  void TellPositions(Visit& visit);

  // Returns the messages that wait for this user.
  std::vector<Bytes>& Mailbox(std::u16string_view login) { return Named(login).mailbox; }
  bool IsSameUser(std::u16string_view a, std::u16string_view b) { return &Named(a) == &Named(b); }

private:
  struct Contact {
    std::u16string name;
    bool isWoman = false;
    int32_t wanted = kPermitAll;  // These are the permissions that the user asks of the contact.
  };
  struct Report {
    GeoPoint point;
    double time = 0;
    int32_t flags = 0;
    int32_t speedKmh = 0;
  };
  struct User {
    int32_t id;
    std::u16string login;
    // These are kept by the other user's id.
    std::map<int32_t, Contact> contacts = {};
    std::map<int32_t, int32_t> grants = {};
    std::map<int32_t, int32_t> offers = {};  // They become grants when the other user accepts.
    std::map<int32_t, int> messagesFrom = {};
    Report report = {};
    double heardTime = 0;  // The last report came then, with a position or without.
    std::vector<Bytes> mailbox = {};
    std::optional<PlayedFriend> played = {};

    void Post(const OutgoingMessage& message) { mailbox.push_back(message.Encode()); }
    int32_t GrantTo(const User& other) const { return grants.contains(other.id) ? grants.at(other.id) : 0; }
  };

  User& Named(std::u16string_view login);
  User* WithId(int32_t id);
  User* OtherParty(const OnlineMessage& message);
  std::vector<User*> Recipients(const User& sender, const OnlineMessage& message);

  void OnContactMessage(Visit& visit, User& me, const OnlineMessage& message);
  void OnContactChange(User& me, User& other, ContactOperation operation, const OnlineMessage& message);
  void Request(User& me, User& other, std::u16string_view myName, int32_t offered);
  void AnswerRequest(User& me, User& asker, std::u16string_view myName, std::optional<int32_t> granted);
  void Deliver(User& from, User& to, std::u16string_view text, int32_t kind);
  static OutgoingMessage ContactRecord(const User& me, const User& other);

  std::deque<User> users_;  // The users are in the order of their ids.
};

}  // namespace navserv
