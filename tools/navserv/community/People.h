// The users of the community: their contacts, what they allow each other, where they are, and their mail.
//
// A user exists from the first time that their login is named. A position is told only to those whom its owner has granted
// that. One thread at a time.
#pragma once

#include <deque>
#include <map>

#include "navserv/community/PlayedFriend.h"

namespace navserv {

class People {
public:
  // Makes the friends that the server plays known to the visitor.
  void Welcome(const Visit& visit, std::span<const Row> friends);
  void Handle(Visit& visit, const OnlineMessage& message);
  // Adds the positions of the visitor's contacts to the answer.
  void TellPositions(Visit& visit);

  // What waits for this user.
  std::vector<Bytes>& Mailbox(std::u16string_view login) { return Named(login).mailbox; }
  bool IsSameUser(std::u16string_view a, std::u16string_view b) { return &Named(a) == &Named(b); }

private:
  struct Contact {
    std::u16string name;
    bool isWoman = false;
    int32_t wanted = 3;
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

  std::deque<User> users_;  // in the order of their ids
};

}  // namespace navserv
