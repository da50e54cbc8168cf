#pragma once
#include "app/blocks/language/PageDocument.h"
#include "app/blocks/language/ScriptRun.h"
#include "base/Event.h"
#include "base/PerRun.h"

// A signal between scripts, with a name that the creator gave it.
class BlockMessage final : public Object {
 public:
  std::string Value;  // its name
  bool IsShared = false;
  BlockMessage(std::string name, bool shared) : Value(std::move(name)), IsShared(shared) {}
};

// All messages of the program. Names are compared letter by letter.
class MessagesManager {
 public:
  static MessagesManager& Instance();
  BlockMessage* AddMessage(const std::string& name, bool isShared = false);    // one that is there gets this mark
  std::string Rename(const std::string& oldName, const std::string& newName);  // the name it has now, or none
  bool Remove(const std::string& name);
  void Clear();
  const std::vector<Own<BlockMessage>>& GetMessages() const { return messages_; }
  BlockMessage* GetByName(std::string_view name) const;
  std::string ResolveUniqueName(const std::string& name) const;
  static inline PerRun<Event<>> OnMessagesUpdated;

 private:
  std::vector<Own<BlockMessage>> messages_;
};

// Delivers them, on this device alone.
class MessageHandler {
 public:
  static inline PerRun<Event<const BlockMessage&, const ScriptRun*>> EvtHandler;
  static void RaiseEvent(const std::string& name, const ScriptRun* cause);  // one that is defined
};
