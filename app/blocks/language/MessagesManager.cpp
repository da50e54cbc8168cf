/*
 * Keeps the messages of a run in the order they were added and tells OnMessagesUpdated when that
 * list may have changed. Raising looks a name up there and hands the message to the listeners of
 * EvtHandler; an unknown name does nothing. AddMessage and Rename refuse empty names and look for
 * a clash first, so names stay unique.
 */
#include "app/blocks/language/MessagesManager.h"

#include <algorithm>

MessagesManager& MessagesManager::Instance() {
  static PerRun<MessagesManager> instance;
  return *instance;
}

BlockMessage* MessagesManager::AddMessage(const std::string& name, bool isShared) {
  if (name.empty()) return nullptr;
  BlockMessage* message = GetByName(name);
  if (message)
    message->IsShared = isShared;
  else
    message = messages_.emplace_back(Make<BlockMessage>(name, isShared)).Get();
  (*OnMessagesUpdated)();
  return message;
}

std::string MessagesManager::Rename(const std::string& oldName, const std::string& newName) {
  if (oldName.empty() || newName.empty()) return {};
  if (oldName == newName) return oldName;
  BlockMessage* message = GetByName(oldName);
  if (!message) return {};
  message->Value = ResolveUniqueName(newName);
  (*OnMessagesUpdated)();
  return message->Value;
}

bool MessagesManager::Remove(const std::string& name) {
  if (!std::erase_if(messages_, [&](const Own<BlockMessage>& message) { return message->Value == name; })) return false;
  (*OnMessagesUpdated)();
  return true;
}

void MessagesManager::Clear() {
  messages_.clear();
  (*OnMessagesUpdated)();
}

BlockMessage* MessagesManager::GetByName(std::string_view name) const {
  auto found =
      std::ranges::find_if(messages_, [&](const Own<BlockMessage>& message) { return message->Value == name; });
  return name.empty() || found == messages_.end() ? nullptr : found->Get();
}

std::string MessagesManager::ResolveUniqueName(const std::string& name) const {
  std::string free = name;
  // With "Go" and "Go (2)" taken, "Go" gives "Go (3)"; a free name stays as it is.
  for (int number = 2; GetByName(free); ++number) free = name + " (" + std::to_string(number) + ")";
  return free;
}

void MessageHandler::RaiseEvent(const std::string& name, const ScriptRun* cause) {
  // Own keeps the message alive while the listeners run, even if one of them removes it from the
  // list.
  Own<BlockMessage> message(MessagesManager::Instance().GetByName(name));
  if (message) (*EvtHandler)(*message, cause);
}
