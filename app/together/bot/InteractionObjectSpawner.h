#pragma once
#include "app/space/elements/RuntimeMadeObject.h"
#include "rooms/bot/BotAnswer.h"

// Does what the chat-bot was asked to do in the scene: places, paints, hides, renames or deletes things, for everybody
// in the room. Only the device of who asked does it, and only for those who may edit the scene.
class InteractionObjectSpawner final : public Component {
 public:
  // One after the other, each until it is done. Answers what the bot says of the last.
  Task<std::string> DoTheAction(std::vector<InteractionObject> actions);
  // The last of that name, whatever stands here.
  RuntimeMadeObject* FindObjectByNameInHireachy(std::string_view name) const;

 private:
  Task<std::string> Do(InteractionObject action, InteractionObject::actions kind);
  Task<bool> Spawn(std::string name);
  bool works_ = false;
};
