// The conversation about the user's contacts: who they are, where they are, what each may see, and the handshake that makes
// one.
//
// Nothing that a stranger asks for is granted unless the user has confirmed it on the permission screen. Permissions are
// ContactPermission's bits, and an id may be -1. Each request answers true when it has been queued. Changes are queued also
// while the services are switched off: the user must be able to take a permission back before they are seen again. The service
// may be out of reach for long, or refuse a change, so after each one it is asked for the list until that comes.
//
// Whoever drives leaves a question open until the ignition goes off. So questions are kept in a file, and are put again at the
// next start. Core thread only.
#pragma once

#include "core/AppTypes.h"
#include "online/client/MsgClient.h"
#include "poidata/users/UsersList.h"

class PromptQueue;
class TrApp;

// The user's consent to a contact request.
struct ContactGrant {
  uint8_t permissions = 0;
  std::u16string myName;
};

class Contacts {
public:
  enum Change : uint32_t { kChangedFlags = 1, kChangedName = 2, kChangedAvatar = 4 };

  Contacts(TrApp& app, MsgClient& messages, PromptQueue& prompts) : app_(app), messages_(messages), prompts_(prompts) {}

  // ---- Asking
  // Not while the services are switched off, since the user waits for the answer.
  bool Request(std::u16string_view login, std::u16string_view myName, int32_t permissions);
  bool Delete(int32_t id);
  bool Grant(int32_t id, int32_t permissions);  // Sets all that the contact is granted.
  bool Update(const UserRecord& user, uint32_t changes);
  bool Fetch(int32_t id = UserRecord::kNoId);
  bool FetchOwnId();
  bool ForwardData(ByteSpan data);
  // Asks for the list while there is none, and for the news of the operators.
  void Poll(bool withObjects);
  void OnChangeRefused();
  // Goes on as another user, whose contacts aren't known yet.
  void Forget();

  // ---- Being asked
  void OnMessage(const OnlineMessage& message);
  void OnPosition(const OnlineMessage& message);
  // For another program on the device.
  void ShowRequest(std::u16string_view login, std::u16string_view name, int32_t id, uint32_t flags);
  // Puts what this user has left unanswered again. Later questions are theirs.
  void PutQuestions(const ClientIdentity& user);

  // The screens that ask the user. Empty ones, and empty answers, grant and name nobody.
  std::function<std::optional<ContactGrant>(std::u16string_view requester)> askPermission;
  std::function<std::optional<std::u16string>(std::u16string_view login, std::u16string_view proposal)> askName;

  MessageFile questions;
  ZonesStore zones;
  UsersList users{zones};
  int32_t ownId = UserRecord::kNoId;  // It is -1 until the service has sent it.
  bool isOutdated = false;            // The user has changed something, and the service has yet to tell what holds now.

private:
  struct Contact {
    std::u16string login;
    std::u16string name;
    int32_t id;
    std::vector<uint8_t> question = {};  // the message that asks the user about them
  };
  bool Change(const OutgoingMessage& message);
  bool Answer(const Contact& contact, std::u16string_view myName, int32_t permissions, bool accepted);
  bool Add(std::u16string_view login, std::u16string_view name, int32_t id);
  void OnRecord(const Contact& contact, const OnlineMessage& message);
  void OnDeletedByUser(int32_t id);
  void OnRequestAnswered(MessageAnswer answer, const Contact& contact);
  void AskAboutRequest(const Contact& contact, uint32_t flags);
  void ShowAnswer(const Contact& contact, std::u16string_view text, bool accepted);
  void Keep(const std::vector<uint8_t>& question);
  void Close(const std::vector<uint8_t>& question);
  void NameNew(const Contact& contact);

  TrApp& app_;
  MsgClient& messages_;
  PromptQueue& prompts_;
  uint32_t fetchedTick_ = 0;
  ClientIdentity user_ = {};
};
