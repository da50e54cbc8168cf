/*
 * Gives scripts the numbers they ask for: place, turn and size of a target, place and turn of a
 * player, how many people are here, and how long a page has run. The measure and the axis are
 * template arguments, so every registered name gets a plain function of its own and nothing has to
 * be looked up when a script asks.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/world/World.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/HubRoom.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

namespace {

Vector3 Place(const Node& node) { return node.position(); }
Vector3 Angles(const Node& node) { return node.rotation().ToEuler(); }
Vector3 Size(const Node& node) { return node.localScale(); }

// A target that isn't found gives 0, which a script can't tell from a real 0.
template <Vector3 (*what)(const Node&), float Vector3::* axis>
float OfTarget(ExecutableContext*, const std::string& target) {
  const Node* thing = ObjectSelectorRegistry::GetObject(target);
  return thing ? what(*thing).*axis : 0;
}

// Somebody else is read from their avatar, or 0 while they have none. With nobody given, the
// person of this device is meant.
template <Vector3 (*what)(const Node&), float Vector3::* axis>
float OfPlayer(const RoomPlayer* who, const std::string&) {
  if (who && !who->local) {
    const PlayerNetworkSetup* avatar = AvatarOf(who);
    return avatar ? what(avatar->node()).*axis : 0;
  }
  const PlayerMovement* player = PlayerMovement::Instance();
  return player ? what(player->node()).*axis : 0;
}

float PlayerCount(ExecutableContext*, const std::string&) {
  return Multiplayer::InRoom() ? static_cast<float>(Quelt::Creator::HubRoom::Now().Everyone().size()) : 1;
}

float PageTimer(ExecutableContext* context, const std::string&) {
  // Written as a negation so that a start that is NaN gives 0 as well.
  if (!context || !(context->StartedAt > 0)) return 0;
  // Rounded to tenths: started at 10 and asked at 12.34, it is 23.4, then 23, then 2.3.
  return static_cast<float>(Numbers::Round((Clock::Time() - context->StartedAt) * 10) / 10);
}

template <float Vector3::* axis>
void RegisterAxis(const std::string& name) {
  ValueReporters::Register("reporter_target_position_" + name, &OfTarget<Place, axis>);
  ValueReporters::Register("reporter_target_rotation_" + name, &OfTarget<Angles, axis>);
  ValueReporters::Register("reporter_target_scale_" + name, &OfTarget<Size, axis>);
  ValueReporters::Register("reporter_player_position_" + name, &OfPlayer<Place, axis>);
  ValueReporters::Register("reporter_player_rotation_" + name, &OfPlayer<Angles, axis>);
}

}  // namespace

void RegisterReporters() {
  RegisterAxis<&Vector3::x>("x");
  RegisterAxis<&Vector3::y>("y");
  RegisterAxis<&Vector3::z>("z");
  ValueReporters::Register("reporter_player_count", &PlayerCount);
  ValueReporters::Register("reporter_page_timer", &PageTimer);
}
