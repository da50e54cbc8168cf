/*
 * Plays a model's clips when the room's calls say so, in two ways: a routine runs through all of
 * them in turn, or a single command is passed to AnimationDispatcher. A command is held until it
 * can be applied, and tried again whenever the element's content is built. Before anything plays,
 * the pose of every part is recorded once; Rest puts those poses back and forgets them, so that
 * the next clip records afresh.
 */
#include "app/space/models/ModelClips.h"

#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/models/AnimationDispatcher.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/scene/Waits.h"

namespace {
constexpr float LooksAgain = 2;  // seconds, while the model is on its way
constexpr double Late = 1;       // seconds from when something was said to now
constexpr std::string_view Anew = "anew";
}  // namespace

void ModelClips::OnCreate() {
  if (auto* element = node().Get<RuntimeMadeObject>()) element->ContentBuilt.Listen(this, &ModelClips::Obey);
  auto* view = node().Get<NetView>();
  if (!view) return;
  view->view().calls.Add(Call, this, &ModelClips::RPC_Set_Object_Animation);
  view->view().calls.Add(Command, this, &ModelClips::RPC_Animation_Command);
}

// What was hidden meanwhile had stopped.
void ModelClips::OnEnable() {
  if (playing_) RPC_Set_Object_Animation(true);
}

void ModelClips::BeginAnew() {
  auto* element = node().Get<RuntimeMadeObject>();
  // The round must stop first: Rest doesn't end the routine, which would go on to play the next
  // clip over the restored pose.
  if (playing_) element->Play(Call, false);
  if (*held_ || !before_->empty()) element->Play(Command, std::string(Anew), std::string());
}

void ModelClips::RememberPose() {
  const ClipPlayer* player = Player();
  // Recorded only while nothing is stored, so a later clip can't replace the original pose with
  // one that is already moved.
  if (player && before_->empty()) Remember(player->node());
}

void ModelClips::Remember(const Node& of) {
  for (Node* part : of.children()) {
    if (part->Get<RuntimeMadeObject>()) continue;  // it only hangs here
    before_->push_back({Ref(*part), part->localPosition(), part->localRotation(), part->localScale()});
    Remember(*part);
  }
}

void ModelClips::Rest() {
  // A command still waiting is dropped too, or it would play once the model arrives.
  held_ = std::nullopt;
  if (ClipPlayer* player = Player()) player->Stop();
  for (const Part& part : std::exchange(*before_, {})) {
    if (part.node) part.node->SetLocalPose(part.place, part.turn, part.size);
  }
}

void ModelClips::RPC_Animation_Command(const std::string& action, const std::string& name, const SentBy& by) {
  if (action == Anew) return Rest();
  *held_ = Order{action, name, by.seconds()};
  Obey();
}

void ModelClips::Obey() {
  if (!*held_) return;
  const Order& order = **held_;
  RememberPose();
  const double ago = Multiplayer::Client().Seconds() - order.sent;
  // A delay of 0.4 seconds counts as none and the clip starts at its beginning; after 5 seconds it
  // is shown 5 seconds on. If Apply fails, the order stays held.
  if (AnimationDispatcher::Apply(node(), order.action, order.name, ago > Late ? ago : 0)) *held_ = std::nullopt;
}

ClipPlayer* ModelClips::Player() const { return node().Below<ClipPlayer>(); }

std::vector<std::string> ModelClips::Clips() const {
  std::vector<std::string> names;
  if (const ClipPlayer* player = Player()) {
    for (const Own<AnimationClip>& clip : player->Clips()) {
      if (clip->length > 0 && clip->name != AnimationDispatcher::Rest) names.push_back(clip->name);
    }
  }
  return names;
}

void ModelClips::RPC_Set_Object_Animation(bool playing) {
  if (running_) running_->Stop();
  playing_ = playing;
  if (playing)
    running_ = Run(PlayAll());
  else if (ClipPlayer* player = Player())
    player->Stop();
}

Routine ModelClips::PlayAll() {
  for (size_t next = 0;;) {
    const std::vector<std::string> clips = Clips();
    if (clips.empty()) {
      co_await Seconds(LooksAgain);
      continue;
    }
    RememberPose();
    // The list is read anew each round, and the remainder keeps the index inside it: with three
    // clips, next = 3 gives the first again.
    const std::string& clip = clips[next++ % clips.size()];
    // A clip that repeats would never stop playing, and the loop below would never reach the next
    // one.
    Player()->Find(clip)->end = AnimationClip::End::Stop;
    Player()->Play(clip);
    do co_await NextFrame();
    while (Player() && Player()->Playing(clip));
  }
}
