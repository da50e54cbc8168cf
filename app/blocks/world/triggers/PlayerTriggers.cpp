// Scripts that start by what the player of this device does with a thing: standing in it, coming near, looking at it,
// holding or touching it. Each device watches its own player.
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/world/World.h"
#include "app/blocks/world/triggers/LocalPlayerProbe.h"
#include "app/blocks/world/triggers/TriggerEdge.h"
#include "base/Random.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

TriggerEdge ParseEdge(std::string_view action, TriggerEdge otherwise) {
  constexpr std::array<std::string_view, 8> Starts{"start",      "starts", "enter", "enters",
                                                   "comes near", "grab",   "grabs", "starts touching"};
  constexpr std::array<std::string_view, 11> Ends{"end",     "ends",           "exit",      "exits",
                                                  "leave",   "leaves",         "release",   "releases",
                                                  "lets go", "stops touching", "moves away"};
  constexpr std::array<std::string_view, 4> While{"stay", "stays", "while", "while touching"};
  const std::string word = Text::Lower(Text::Trim(action));
  auto among = [&](const auto& words) { return std::ranges::find(words, word) != words.end(); };
  // The whole word must match, trimmed and in small letters: " Lets Go " is an end. What is in no
  // list gives `otherwise`, so a new word in a block needs adding here.
  return among(Starts)  ? TriggerEdge::Starts
         : among(Ends)  ? TriggerEdge::Ends
         : among(While) ? TriggerEdge::While
                        : otherwise;
}

namespace {

constexpr float CheckSeconds = 0.1f, FindSeconds = 0.5f;

// Looks ten times a second whether something holds.
class LocalPlayerTriggerCommand : public EventCommand {
 public:
  Task<> OnEnterAsync(ScriptRun) override {
    thing_ = co_await WaitForTargetAsync(target_);
    if (!thing_) co_return;
    // Triggers that begin together don't all look in the same frame.
    nextCheck_ = static_cast<float>(Clock::Time()) + CheckSeconds * Random::Shared().Unit();
    FrameMethods::UpdateEvent->Listen(this, &LocalPlayerTriggerCommand::Look);
    co_await ListenAsync(TriggerScope::Local);
    FrameMethods::UpdateEvent->Stop(this);
  }

 protected:
  LocalPlayerTriggerCommand(BlockParameters& inputs, TriggerEdge edge)
      : target_(inputs.GetDropdown("target")), edge_(edge) {}
  explicit LocalPlayerTriggerCommand(BlockParameters& inputs)
      : LocalPlayerTriggerCommand(inputs, ParseEdge(inputs.GetDropdown("action"))) {}
  virtual bool Holds(Node& thing) = 0;
  virtual float HoldSeconds() const { return 0; }  // before it counts

 private:
  void Look() {
    const auto now = static_cast<float>(Clock::Time());
    if (!thing_) {  // nothing has ended by that; one that takes its place goes on
      if (now < nextFind_) return;
      nextFind_ = now + FindSeconds;
      // While the thing is gone, `since_` and `held_` keep their values and no signal goes out. A
      // new one for which it holds as well thus gives no second start.
      thing_ = ResolveTarget(target_);
      if (!thing_) return;
    }
    if (now >= nextCheck_) {
      nextCheck_ = now + CheckSeconds;
      looked_ = true;
      // `since_` is when the present stretch began, or -1 outside one; a single check that fails
      // makes the count begin anew.
      if (!Holds(*thing_))
        since_ = -1;
      else if (since_ < 0)
        since_ = now;
    }
    if (!looked_) return;
    // Worked out in each frame and not just at the checks, so a stretch begun at 10 with 1 second
    // to hold counts from the first frame at 11 or later.
    const bool before = std::exchange(held_, since_ >= 0 && now - since_ >= HoldSeconds());
    // `held_` begins false, so a player who is already there when listening begins counts as a
    // start. `While` signals in each frame, not once a check. A stretch that broke off before its
    // time never held, so it has no end either.
    if (edge_ == TriggerEdge::While ? held_ : held_ != before && held_ == (edge_ == TriggerEdge::Starts)) Signal();
  }

  std::string target_;
  TriggerEdge edge_;
  Ref<Node> thing_;
  float nextCheck_ = 0, nextFind_ = 0, since_ = -1;
  bool looked_ = false, held_ = false;
};

class PlayerAreaTriggerCommand final : public LocalPlayerTriggerCommand {
 public:
  explicit PlayerAreaTriggerCommand(BlockParameters& inputs) : LocalPlayerTriggerCommand(inputs) {}

 private:
  bool Holds(Node& thing) override { return LocalPlayerProbe::IsInside(thing); }
};

class PlayerNearTriggerCommand final : public LocalPlayerTriggerCommand {
 public:
  explicit PlayerNearTriggerCommand(BlockParameters& inputs) : LocalPlayerTriggerCommand(inputs) {
    if (inputs.Has("distance")) distance_ = inputs.GetFloat("distance");
  }

 private:
  // A player on the edge must not count as near and away in turn.
  bool Holds(Node& thing) override {
    constexpr float Slack = 0.3f;
    const float wanted = std::max(distance_.GetValue(), 0.1f);
    // With 2 metres wanted, a player comes near at 2 and is away only beyond 2.3; `near_` on the
    // right is still the last answer.
    near_ = LocalPlayerProbe::DistanceTo(&thing) <= wanted + (near_ ? Slack : 0);
    return near_;
  }
  VariableParameter distance_{2};
  bool near_ = false;
};

class PlayerLookTriggerCommand final : public LocalPlayerTriggerCommand {
 public:
  // No action is read here: it fires once for each unbroken look that lasts long enough, and
  // looking away resets the count.
  explicit PlayerLookTriggerCommand(BlockParameters& inputs) : LocalPlayerTriggerCommand(inputs, TriggerEdge::Starts) {
    if (inputs.Has("seconds")) seconds_ = inputs.GetFloat("seconds");
  }

 private:
  bool Holds(Node& thing) override { return LocalPlayerProbe::IsLookingAt(thing, 30); }
  float HoldSeconds() const override { return std::max(seconds_.GetValue(), 0.0f); }
  VariableParameter seconds_{1};
};

class PlayerGrabTriggerCommand final : public LocalPlayerTriggerCommand {
 public:
  explicit PlayerGrabTriggerCommand(BlockParameters& inputs) : LocalPlayerTriggerCommand(inputs) {}

 private:
  bool Holds(Node& thing) override { return LocalPlayerProbe::IsHolding(thing); }
};

class OnPlayerCollisionCommand final : public LocalPlayerTriggerCommand {
 public:
  explicit OnPlayerCollisionCommand(BlockParameters& inputs) : LocalPlayerTriggerCommand(inputs) {}

 private:
  bool Holds(Node& thing) override { return LocalPlayerProbe::IsTouching(thing); }
};

float DistanceToTarget(const RoomPlayer* who, const std::string& target) {
  float distance = LocalPlayerProbe::DistanceTo(ObjectSelectorRegistry::GetObject(target), who);
  // To the centimetre: 1.23456 gives 1.23. Infinity, as for a target or an avatar that isn't
  // found, becomes 0, so 0 doesn't prove that the player is there.
  return std::isfinite(distance) ? std::nearbyint(distance * 100) / 100 : 0;
}

}  // namespace

void RegisterPlayerTriggers() {
  BlockCommandRegistry::Register<PlayerAreaTriggerCommand>("trigger_player_area");
  BlockCommandRegistry::Register<PlayerNearTriggerCommand>("trigger_player_near");
  BlockCommandRegistry::Register<PlayerLookTriggerCommand>("trigger_player_look");
  BlockCommandRegistry::Register<PlayerGrabTriggerCommand>("trigger_player_grab");
  BlockCommandRegistry::Register<OnPlayerCollisionCommand>("trigger_collision_on_player_collision");
  ValueReporters::Register("reporter_distance_to", &DistanceToTarget);
}
