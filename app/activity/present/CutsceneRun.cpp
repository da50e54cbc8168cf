/*
 * Carries out a film's acts and music cues in the space as its time passes them. Advance starts
 * whatever lies between the last time handled and the one given, then moves done_ up to the latest
 * clip it started. SkipToEnd starts only what leaves a lasting mark and puts done_ beyond any
 * time, so nothing is due after it. Acts run as tasks that nobody here waits for, so a walk may
 * still be under way when the next clip comes due.
 */
#include "app/activity/present/CutsceneRun.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/present/QueltPresent.h"

namespace Quelt::Creator {

namespace {

constexpr std::string_view Stand = "stand";  // as a pose: none
constexpr float AppearsWithin = 5;           // seconds until a move that was told is known here

// The sort of a clip: of each sort, only a character's last clip shows in the end. 0: it leaves nothing.
int Lasting(const ActClip& act) {
  if (act.kind == ActClip::GoTo || act.kind == ActClip::Follow) return 1;
  if (act.kind == ActClip::Face) return 2;
  return act.kind == ActClip::Pose ? 3 : 0;
}

}  // namespace

bool CutsceneRun::Advance(float time) {
  bool any = false;
  float latest = done_;
  const auto due = [&](const Clip& clip) {
    // With done_ at 2 and time at 3, a clip at 2 is passed over and one at 3 starts. The initial
    // -1 lets clips at 0 start.
    if (clip.at <= done_ || clip.at > time) return false;
    // done_ must stay put until both lists are through: were it raised here, music at the same
    // second as an act would count as done.
    latest = std::max(latest, clip.at);
    return any = true;
  };
  for (const ActClip& act : film().acts) {
    if (due(act)) Act(act).Forget();
  }
  for (const MusicClip& music : film().music) {
    if (due(music)) QueltPresent::Music(music.cue);
  }
  done_ = latest;
  return any;
}

void CutsceneRun::SkipToEnd() {
  std::vector<ActClip> left;
  for (const ActClip& act : film().acts) {
    if (act.at <= done_ || !Lasting(act)) continue;
    // The later clip goes to the back: walk, pose, walk leaves the pose, then the second walk.
    std::erase_if(left, [&](const ActClip& before) {
      return before.character == act.character && Lasting(before) == Lasting(act);
    });
    left.push_back(act);
  }
  while (!left.empty()) {
    const std::string character = left.front().character;
    std::vector<ActClip> own;
    std::erase_if(left, [&](const ActClip& act) {
      if (act.character != character) return false;
      own.push_back(act);
      return true;
    });
    // One task for each character: they all act at once, but each does its own acts in turn.
    ActInTurn(std::move(own)).Forget();
  }
  if (const auto& music = film().music; !music.empty() && music.back().at > done_) {
    const std::string& action = music.back().cue.action;
    // A last cue that would start music is passed over.
    if (action == MusicCue::Stop || action == MusicCue::Restore) QueltPresent::Music(music.back().cue);
  }
  done_ = std::numeric_limits<float>::max();
}

Task<> CutsceneRun::ActInTurn(std::vector<ActClip> acts) {
  for (const ActClip& act : acts) co_await Act(act);
}

Task<> CutsceneRun::Act(ActClip act) {
  const Ref<QueltCharacter> character(QueltCharacter::Get(act.character));
  if (!character) co_return;
  std::string move;
  if (act.kind == ActClip::GoTo) {
    if (QueltPoint* point = QueltPoints::Get(act.value)) move = co_await character->GoTo(point, act.run);
  } else if (act.kind == ActClip::Follow) {
    if (QueltPath* path = QueltPaths::Get(act.value)) move = co_await character->FollowPath(path, act.run);
  } else if (act.kind == ActClip::Face) {
    if (const auto target = GuideTargets::Resolve(act.value)) character->Face(target->position);
  } else if (act.kind == ActClip::Gesture) {
    character->Do(act.value);
  } else if (act.kind == ActClip::Pose) {
    character->Pose(act.value == Stand ? std::string() : act.value);
  } else if (act.kind == ActClip::Say) {
    character->Say(act.value);
  }
  // Looked at again, since the character may have gone during the wait above.
  auto* mover = character && !move.empty() ? character->node().Get<QueltMover>() : nullptr;
  if (mover) co_await mover->WaitFor(move, {}, AppearsWithin);
}

}  // namespace Quelt::Creator
