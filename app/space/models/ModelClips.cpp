#include "app/space/models/ModelClips.h"

#include "app/network/NetView.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/scene/Waits.h"

namespace {
constexpr std::string_view StandingStill = "00_Rest";  // how the model stands when nothing moves it
constexpr float LooksAgain = 2;                        // seconds, while the model is on its way
}  // namespace

void ModelClips::OnCreate() {
  if (auto* view = node().Get<NetView>()) view->view().calls.Add(Call, this, &ModelClips::RPC_Set_Object_Animation);
}

ClipPlayer* ModelClips::Player() const { return node().Below<ClipPlayer>(); }

std::vector<std::string> ModelClips::Clips() const {
  std::vector<std::string> names;
  if (const ClipPlayer* player = Player()) {
    for (const Own<AnimationClip>& clip : player->Clips()) {
      if (clip->length > 0 && clip->name != StandingStill) names.push_back(clip->name);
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
    const std::string& clip = clips[next++ % clips.size()];
    Player()->Find(clip)->end = AnimationClip::End::Stop;
    Player()->Play(clip);
    do co_await NextFrame();
    while (Player() && Player()->Playing(clip));
  }
}
