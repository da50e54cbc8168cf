/*
 * Switches a device's link from a block and signals when that link begins or ends. The command
 * plays DeviceLink::Call on the element with a yes or no. The trigger waits for its target,
 * listens to the link's Changed, and signals when the new state is the one it was set up for.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"

namespace {

void Switch(ScriptRun run, Choice target, std::optional<Choice> action) {
  const Node* thing = run.Target(target, "Device");
  auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
  // A missing or empty action counts as "start"; any other word, such as "stop", plays false.
  if (element) element->Play(DeviceLink::Call, !action || action->empty() || Text::EqualIgnoringCase(*action, "start"));
}

// When the link to the device begins or ends: once for the room.
class OnIotTriggerCommand final : public EventCommand {
 public:
  // Anything but "stop", whatever its case or the blanks around it, listens for the beginning.
  explicit OnIotTriggerCommand(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")),
        begins_(!Text::EqualIgnoringCase(Text::Trim(inputs.GetDropdown("action")), "stop")) {}
  Task<> OnEnterAsync(ScriptRun) override {
    Ref<Node> target = co_await WaitForTargetAsync(target_);
    if (!target || !target->Get<RuntimeMadeObject>()) co_return;
    co_await ListenOnAsync(target_, target, TriggerScope::Local, [this](Node& thing) -> Disarm {
      if (!thing.Get<RuntimeMadeObject>()) return {};
      // Held as a Ref, as the link may be gone by the time the returned disarm runs.
      Ref<DeviceLink> link(thing.Need<DeviceLink>());
      link->Changed.Listen(this, &OnIotTriggerCommand::Hear);
      return [this, link] {
        if (link) link->Changed.Stop(this);
      };
    });
  }

 private:
  void Hear(bool on) {
    if (on == begins_) SignalForRoom();
  }
  std::string target_;
  bool begins_;
};

}  // namespace

void RegisterDevices() {
  BlockCommandRegistry::Register("action_iot_control", {"target", "action"}, &Switch);
  BlockCommandRegistry::Register<OnIotTriggerCommand>("trigger_iot_on_iot");
}
