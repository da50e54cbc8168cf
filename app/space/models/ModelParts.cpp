/*
 * Keeps one state for each part of a model, named by the part's name, and makes it the same for
 * the whole room. Ask changes the state here and Tell sends all parts at once; the clips move only
 * when that call comes back through RPC_Clip_States, on this device as on the others. Each state
 * carries the time of its change, by which the newer one wins. States are kept even while the
 * model is absent, and ShowAll applies them when its content is built.
 */
#include "app/space/models/ModelParts.h"

#include <cmath>

#include "app/network/Multiplayer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/models/AnimationDispatcher.h"
#include "base/Text.h"
#include "engine/animation/ClipPlayer.h"

namespace {

enum Mode : int32_t { Playing = 1, Paused = 2 };
constexpr int32_t LateAfter = 1000;  // milliseconds
constexpr size_t MostParts = 500;

// The room's clock; it begins anew after 49 days.
int32_t Now() {
  return static_cast<int32_t>(static_cast<uint32_t>(static_cast<uint64_t>(Multiplayer::Client().Seconds() * 1000)));
}
// Subtracting without a sign keeps the difference right where the clock wraps: from 2147483647 to
// -2147483648 is 1 millisecond. A negative result means that now lies before then.
int32_t Since(int32_t then, int32_t now) {
  return static_cast<int32_t>(static_cast<uint32_t>(now) - static_cast<uint32_t>(then));
}
int32_t Milliseconds(float seconds) { return static_cast<int32_t>(std::lrint(seconds * 1000)); }

}  // namespace

void ModelParts::OnCreate() {
  if (auto* element = node().Get<RuntimeMadeObject>()) element->ContentBuilt.Listen(this, &ModelParts::ShowAll);
  if (auto* view = node().Get<NetView>()) view->view().calls.Add(Call, this, &ModelParts::RPC_Clip_States);
}

ClipPlayer* ModelParts::Player() const {
  for (ClipPlayer* player : node().AllBelow<ClipPlayer>()) {
    if (player->Find(AnimationDispatcher::Rest)) return player;
  }
  return nullptr;
}

// ---- from here

bool ModelParts::Pause(Part& part) {
  // Needs a player, which Ask has checked. A clip that stands still or has run to its end is left
  // as it is, and the answer is false.
  const ClipPlayer::State* clip = Player()->Find(part.clip);
  const bool ends = clip && clip->end != AnimationClip::End::Repeat && clip->time >= clip->length();
  if (part.mode != Playing || !clip || !clip->enabled || clip->speed <= 0 || ends) return false;
  part = Part{part.clip, Paused, Now(), Milliseconds(clip->time)};
  return true;
}

bool ModelParts::Ask(std::string_view action, const std::string& name) {
  ClipPlayer* player = Player();
  const bool stops = Text::EqualIgnoringCase(action, "stop");
  if (!player || !node().Get<RuntimeMadeObject>()) return false;
  if (stops && name.empty()) {
    bool any = false;
    // Pause stands on the left so that it runs for every part; the other way round, the first
    // success would skip the rest.
    for (auto& [part, does] : *parts_) any = Pause(does) || any;
    if (any) Tell();
    return true;
  }
  const ClipPlayer::State* clip = player->Find(name);
  if (!clip) return false;
  const std::string part(AnimationDispatcher::PartOf(name));
  // A clip that isn't enabled has no position to resume from, so it counts from 0.
  const int32_t at = clip->enabled ? Milliseconds(clip->time) : 0;
  if (stops) {
    auto does = parts_->find(part);
    if (does != parts_->end() && Pause(does->second)) Tell();
    return true;
  }
  if (AnimationDispatcher::IsStart(action))
    (*parts_)[part] = Part{name, Playing, Now(), 0};
  else if (Text::EqualIgnoringCase(action, "resume"))
    (*parts_)[part] = Part{name, Playing, Now(), at};
  else if (Text::EqualIgnoringCase(action, "pause"))
    (*parts_)[part] = Part{name, Paused, Now(), at};
  else
    return false;
  Tell();
  return true;
}

void ModelParts::Tell() {
  RoomList clips;
  Ints modes, changed, at;
  for (const auto& [part, does] : *parts_) {
    clips.emplace_back(does.clip);
    modes.push_back(does.mode);
    changed.push_back(does.changed);
    at.push_back(does.at);
  }
  // This device too shows it when the room tells it.
  node().Get<RuntimeMadeObject>()->Play(Call, clips, modes, changed, at);
}

// Without any parts, all of them rest.
void ModelParts::BeginAnew() {
  if (!parts_->empty()) node().Get<RuntimeMadeObject>()->Play(Call, RoomList(), Ints(), Ints(), Ints());
}

// ---- from the room

void ModelParts::Rest() {
  // Cleared before the player is looked for, so a model that arrives later doesn't take up old
  // states.
  parts_->clear();
  ClipPlayer* player = Player();
  if (!player) return;
  player->Stop();
  player->Sample(AnimationDispatcher::Rest, 0);
}

// The newest counts for each part. Where two spoke at once, the master puts together what both said.
void ModelParts::RPC_Clip_States(const RoomList& clips, const Ints& modes, const Ints& changed, const Ints& at) {
  if (clips.empty()) return Rest();
  // The lists come from the network and may differ in length; only entries present in all four are
  // read.
  const size_t count = std::min({clips.size(), modes.size(), changed.size(), at.size(), MostParts});
  size_t said = 0;
  bool stale = false;
  for (size_t i = 0; i < count; ++i) {
    const Part told{clips[i].Or<std::string>(""), modes[i], changed[i], at[i]};
    if (told.clip.empty() || (told.mode != Playing && told.mode != Paused)) continue;
    const std::string part(AnimationDispatcher::PartOf(told.clip));
    // At the limit, known parts are still updated but new ones are ignored.
    if (parts_->size() >= MostParts && !parts_->contains(part)) continue;
    Part& ours = parts_->try_emplace(part, told).first->second;
    ++said;
    const int32_t newer = Since(ours.changed, told.changed);
    stale = stale || newer < 0;
    // An older state is skipped, and so is a repeat of what is shown already. A state just set by
    // Ask has the same time but isn't shown yet, so its own echo passes and starts the clip.
    if (newer < 0 || (newer == 0 && ours.shown && ours.clip == told.clip && ours.mode == told.mode)) continue;
    ours = told;
    Show(ours);
  }
  // Somebody sent an older state or left out a part known here. The master then sends the merged
  // set, and only the master, so that the others don't all answer.
  if ((stale || said < parts_->size()) && Multiplayer::InRoom() && Multiplayer::Client().IsMaster()) Tell();
}

void ModelParts::Show(Part& part) {
  ClipPlayer* player = Player();
  if (!player || !player->Find(part.clip)) return;  // its file is on its way
  const int32_t ago = Since(part.changed, Now());
  // A clip begun at 200 and heard 5000 milliseconds later starts at 5.2 seconds; heard after 800,
  // it starts at 0.2. A paused one stays at its position.
  const int32_t at = part.at + (part.mode == Playing && ago > LateAfter ? ago : 0);
  AnimationDispatcher::Start(*player, part.clip, std::max(at, 0) / 1000.0);
  // Start sets the clip to its position, and speed 0 holds it there.
  if (part.mode == Paused) player->Find(part.clip)->speed = 0;
  part.shown = true;
}

void ModelParts::ShowAll() {
  for (auto& [name, part] : *parts_) Show(part);
}
