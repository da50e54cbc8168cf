/*
 * Gives the block language three triggers and two values about characters. Each trigger is a loop
 * or listener that lives as long as its script run. Nearness and gaze are found by looking several
 * times a second, and arrival by listening to the character's own event. Characters are kept by id
 * and looked up anew at each look, so one that is missing is passed over until it can be found.
 */
#include "app/activity/characters/CharacterTriggers.h"

#include "app/activity/characters/CharacterBlocks.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/interface/focus/EditMode.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

const Node* MyBody() { return CharacterFlowBlocks::BodyOf(QueltCreatorNet::Me()); }

// When the person here comes near. Who is there already has to leave first.
class CharacterNearTrigger final : public EventCommand {
 public:
  explicit CharacterNearTrigger(BlockParameters& inputs) : character_(inputs.GetDropdown("character")) {
    if (inputs.Has("distance")) distance_.emplace(inputs.GetFloat("distance"));
  }

  Task<> OnEnterAsync(ScriptRun run) override {
    constexpr float Looks = 0.15f, Nearest = 0.5f, Usual = 3;  // seconds; metres
    // Starting as "near" means that the first look can't fire. The skipped looks below leave this
    // as it was, so somebody who stood close before editing and still does afterwards sets nothing
    // off.
    for (bool wasNear = true;;) {
      co_await Seconds(Looks, run.Token);
      const QueltCharacter* character = QueltCharacter::Get(character_);
      const Node* body = MyBody();
      if (!character || !body || EditMode::IsOn()) continue;
      // Read at each look, so a variable may change the reach while the script runs. A value of
      // 0.2 counts as 0.5 metres; without the input it is 3.
      const float reach = distance_ ? std::max(distance_->GetValue(), Nearest) : Usual;
      // While hidden it counts as far away, so a character that appears right beside the person
      // fires.
      const bool near = character->Shown() && FlatDistance(body->position(), character->node().position()) <= reach;
      if (near && !wasNear) FireAsync(TriggerScope::Local).Forget();
      wasNear = near;
    }
  }

 private:
  std::string character_;
  std::optional<VariableParameter> distance_;
};

// When the person here has looked at it for a moment. One look counts once.
class CharacterLookedAtTrigger final : public EventCommand {
 public:
  explicit CharacterLookedAtTrigger(BlockParameters& inputs) : character_(inputs.GetDropdown("character")) {}

  Task<> OnEnterAsync(ScriptRun run) override {
    constexpr float Looks = 0.1f;
    constexpr double Long = 0.5;  // seconds
    bool fired = false;
    std::optional<double> since;
    for (;;) {
      co_await Seconds(Looks, run.Token);
      const QueltCharacter* character = QueltCharacter::Get(character_);
      const Camera* eye = Camera::Main();
      // Skipping keeps both `fired` and `since`: a look that has already counted doesn't count
      // again after a film.
      if (!character || !eye || EditMode::IsOn() || Quiet::Now()) continue;  // in a film, the camera looks
      if (!Sees(*eye, *character)) {
        fired = false;
        since = std::nullopt;
        continue;
      }
      // Marks the first moment of this look. Seen first at 10.0 s, it fires at the first check
      // from 10.5 s on; looking away before that clears the mark and the half second begins again.
      if (!since) since = Clock::Time();
      if (!fired && Clock::Time() - *since >= Long) {
        fired = true;
        FireAsync(TriggerScope::Local).Forget();
      }
    }
  }

 private:
  // Within a cone that is as wide as a body.
  static bool Sees(const Camera& eye, const QueltCharacter& character) {
    constexpr float Farthest = 12, Wide = 0.45f, Chest = 0.7f, Usual = 1.7f;  // metres; a share of the height
    if (!character.Shown()) return false;
    const float height = character.Def() ? character.Def()->body.heightM : Usual;
    // Aims at the chest, not the feet: for a height of 1.7 m that is 1.19 m above its position.
    // The usual height stands in until the definition is read.
    const Vector3 way = character.node().position() + Up * (Chest * height) - eye.node().position();
    const float away = way.Length();
    if (away > Farthest) return false;
    // Rounding can bring the product of two unit vectors a little above 1, and acos would then
    // give no number; hence the clamp.
    const float angle =
        std::acos(std::clamp(Dot(way.Unit(), eye.node().rotation() * Forward), -1.0f, 1.0f)) * ToDegrees;
    // The cone narrows with distance: about 24 degrees at 1 m and 8.5 at 3 m. The limits keep it
    // from closing to 2 degrees at 12 m, where 6 apply, and from opening beyond 25 close by.
    return angle <= std::clamp(std::atan2(Wide, away) * ToDegrees, 6.0f, 25.0f);
  }
  std::string character_;
};

// All who see it arrive hear of it: what is everybody's runs once.
class CharacterArrivesTrigger final : public EventCommand {
 public:
  explicit CharacterArrivesTrigger(BlockParameters& inputs)
      : character_(inputs.GetDropdown("character")), point_(inputs.GetDropdown("point")) {}

  Task<> OnEnterAsync(ScriptRun run) override {
    constexpr float Looks = 0.25f;
    while (!(watched_ = QueltCharacter::Get(character_))) co_await Seconds(Looks, run.Token);
    // The listener is bound to this trigger, so it has to be taken off again once listening ends.
    // The character may be gone by then, which is why it is checked before Stop.
    watched_->OnArrived.Listen(this, &CharacterArrivesTrigger::Hear);
    co_await ListenAsync(TriggerScope::Local);
    if (watched_) watched_->OnArrived.Stop(this);
  }

 private:
  void Hear(QueltPoint& point) {
    if (point.Id() != point_) return;
    // A character that moves for this person alone concerns this device alone. Otherwise the key
    // joins both ids, "c1" and "p2" to "c1p2", so devices that report the same arrival pass the
    // same key.
    if (watched_->OwnHere())
      FireAsync(TriggerScope::Local).Forget();
    else
      FireForRoom(character_ + point_);
  }
  std::string character_, point_;
  Ref<QueltCharacter> watched_;
};

// Without a player it measures from the person here. Rounded to tenths of a metre, 2.34 gives 2.3.
// A missing character or body also gives 0, the same as standing on the spot.
float AwayFromMe(const RoomPlayer* who, const std::string& id) {
  const QueltCharacter* character = QueltCharacter::Get(id);
  const Node* body = CharacterFlowBlocks::BodyOf(who ? who : QueltCreatorNet::Me());
  return character && body ? std::nearbyint(Distance(character->node().position(), body->position()) * 10) / 10 : 0;
}

bool Walks(ExecutableContext*, const std::string& id) {
  const QueltCharacter* character = QueltCharacter::Get(id);
  const auto* mover = character ? character->node().Get<QueltMover>() : nullptr;
  return mover && mover->IsOnItsWay();
}

}  // namespace

void RegisterCharacterTriggers() {
  BlockCommandRegistry::Register<CharacterNearTrigger>("trigger_character_near");
  BlockCommandRegistry::Register<CharacterLookedAtTrigger>("trigger_character_looked_at");
  BlockCommandRegistry::Register<CharacterArrivesTrigger>("trigger_character_arrives");
  ValueReporters::Register("reporter_character_distance", &AwayFromMe, "creator.characters");
  BoolReporters::Register("reporter_character_walking", &Walks, "creator.characters");
}

}  // namespace Quelt::Creator
