/*
 * Starts scripts by clicks and hovering, by keys and by the shared action button. Pointer triggers
 * arm on a thing through its `WorldPointerListener`; the others have no thing and look in each
 * frame. Clicks and presses go through `Press`, which offers them to `ScriptEngine` first, while
 * hovering signals directly. Registration also gives `InTheWay` a test by which small things that
 * running scripts are about count as meant.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/language/values/ValidKeys.h"
#include "app/blocks/world/World.h"
#include "app/blocks/world/triggers/ScriptActionButton.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/focus/EditPointer.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/pointing/QueltSight.h"
#include "base/Text.h"

using Quelt::Editing::EditTypingFocus;

namespace {

// `PressAgain` is handed the signal as a function; it goes out from here only when that call
// returns false.
void Press(EventCommand& trigger) {
  const auto run = [&trigger] { trigger.Signal(); };
  if (!ScriptEngine::PressAgain(trigger, {&trigger, run})) run();
}

// Listens to one of the events of a thing's pointer.
class PointerTrigger : public EventCommand {
 protected:
  using Which = Event<> WorldPointerListener::*;
  Task<> Listen(std::string selector, Ref<Node> target, Which which) {
    if (!target) co_return;
    // Set before arming, because both the arming and `Fire` go by it.
    isClick_ = which == &WorldPointerListener::Clicked;
    co_await ListenOnAsync(selector, target, TriggerScope::Local, [this, which](Node& thing) -> Disarm {
      Ref<WorldPointerListener> listener = WorldPointerListener::Acquire(thing);
      ((*listener).*which).Listen(this, &PointerTrigger::Fire);
      // Only a trigger that waits for a click tells its kinds, so hovering adds nothing to the
      // answer.
      if (isClick_) listener->Asked.Listen(this, &PointerTrigger::Tell);
      return [this, which, listener] {
        // The listener may have gone with its thing; else the `Acquire` above is paired with a
        // `Release` here.
        if (!listener) return;
        ((*listener).*which).Stop(this, &PointerTrigger::Fire);
        listener->Asked.Stop(this, &PointerTrigger::Tell);
        listener->Release();
      };
    });
  }

 private:
  // Added to what is there, since several triggers on a thing may answer the same question.
  void Tell(std::vector<std::string_view>& kinds) { kinds.insert(kinds.end(), Kinds().begin(), Kinds().end()); }
  void Fire() { isClick_ ? Press(*this) : Signal(); }
  bool isClick_ = false;
};

class OnMouseCommand final : public PointerTrigger {
 public:
  explicit OnMouseCommand(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")),
        action_(Text::Lower(Text::Replace(inputs.GetDropdown("action"), " ", ""))) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    Ref<Node> target = co_await WaitForTargetAsync(target_);
    // "Hover Enter" has become "hoverenter" by now; a word other than the two hover ones means a
    // click.
    co_await Listen(target_, target,
                    action_ == "hoverenter"  ? &WorldPointerListener::PointerEntered
                    : action_ == "hoverexit" ? &WorldPointerListener::PointerExited
                                             : &WorldPointerListener::Clicked);
  }

 private:
  std::string target_, action_;
};

// On the thing that the script belongs to.
class ClickEventCommand final : public PointerTrigger {
 public:
  Task<> OnEnterAsync(ScriptRun run) override {
    co_await Listen("", run.Context->SceneObject, &WorldPointerListener::Clicked);
  }
};

// Looks in each frame whether something was pressed.
class PressTrigger : public EventCommand {
 protected:
  virtual bool Pressed() = 0;
  Task<> Watch() {
    FrameMethods::UpdateEvent->Listen(this, &PressTrigger::Look);
    co_await ListenAsync(TriggerScope::Local);
    FrameMethods::UpdateEvent->Stop(this);
  }

 private:
  void Look() {
    if (Pressed()) Press(*this);
  }
};

class KeyPressedEventCommand final : public PressTrigger {
 public:
  explicit KeyPressedEventCommand(BlockParameters& inputs) : key_(ValidKeys::Named(inputs.GetDropdown("key"))) {}
  Task<> OnEnterAsync(ScriptRun run) override { return Watch(); }

 private:
  bool Pressed() override {
    if (EditTypingFocus::Active()) return false;
    if (key_.IsAny()) return QueltInput::AnyKeyDown();
    if (!key_.IsVR()) return QueltInput::KeyDown(key_.key);
    // Hands are counted from `Left` and buttons from `Trigger`, so that both begin at 0. This
    // holds only while each pair of enums keeps the same order.
    return QueltInput::ControllerPressed(
        static_cast<QueltHand>(static_cast<int>(key_.hand) - static_cast<int>(ValidKeys::VRHand::Left)),
        static_cast<QueltControllerButton>(static_cast<int>(key_.button) -
                                           static_cast<int>(ValidKeys::Button::Trigger)));
  }
  ValidKeys key_;
};

class ActionButtonTriggerCommand final : public PressTrigger {
 public:
  Task<> OnEnterAsync(ScriptRun run) override {
    // Presses count, and the phone's button shows, only between this call and `Release`, so the
    // wait must stand between them.
    ScriptActionButton::Acquire();
    co_await Watch();
    ScriptActionButton::Release();
  }

 private:
  bool Pressed() override { return ScriptActionButton::PressedThisFrame(); }
};

}  // namespace

namespace {

// A small thing that one is to click, catch or walk into is seen, also right before oneself.
bool IsPlayedWith(const Node& thing) {
  constexpr float Small = 1.2f;  // metres
  const Vector3 size = QueltSight::DrawnArea(&thing).size();
  // The longest side decides, so a stick of 1.5 metres isn't small. This also spares large things
  // the search through the running pages.
  if (std::max({size.x, size.y, size.z}) > Small) return false;
  return std::ranges::any_of(PageExecutionRegistry::RunningIds(), [&](const std::string& page) {
    const ExecutableContext* context = PageExecutionRegistry::GetContext(page);
    return context && context->document() &&
           std::ranges::any_of(context->document()->Roots, [&](const UnifiedBlock& head) {
             // A target counts only where it is written in the block itself as text; other kinds
             // of value aren't looked up.
             const SocketValue* target = head.Type.starts_with("trigger_") ? head.Find("target") : nullptr;
             if (!target || !target->literal.is_string()) return false;
             const Node* about = ObjectSelectorRegistry::GetObject(target->literal.get_ref<const std::string&>());
             // A script about a part makes the whole thing count.
             return about && about->IsBelow(thing);
           });
  });
}

}  // namespace

void RegisterWorldTriggers() {
  InTheWay::IsMeant->Add(&IsPlayedWith);
  BlockCommandRegistry::Register<ClickEventCommand>("events_click");
  BlockCommandRegistry::Register<KeyPressedEventCommand>("events_key_pressed");
  BlockCommandRegistry::Register<ActionButtonTriggerCommand>("events_action_button");
  BlockCommandRegistry::Register<OnMouseCommand>("trigger_selection_on_mouse");
}
