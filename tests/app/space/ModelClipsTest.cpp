/*
 * Plays a model's clips in turn for as long as the kept network call says so. The call may come
 * before the model does, so the player component has to be found later, and hiding the element
 * must not end the round.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/network/NetView.h"
#include "app/space/models/ModelClips.h"
#include "engine/animation/ClipPlayer.h"
#include "tests/support/engine/Stage.h"

TEST(ModelClips, TheClipsOfAModelTakeTurnsUntilTheyAreStopped) {
  Stage stage{StartQuelt};
  Node& element = stage.Add("Element");
  auto& view = element.Add<NetView>();
  auto& clips = element.Add<ModelClips>();
  view.Keep(ModelClips::Call, true);  // heard before the model is here
  stage.Run(1);
  EXPECT_FALSE(clips.Any());
  ClipPlayer& player = element.AddChild("Model").Add<ClipPlayer>();
  for (const char* name : {"00_Rest", "Wave", "Bow"}) {
    auto clip = Make<AnimationClip>();
    clip->name = name;
    clip->length = 1;
    // The clips repeat and would not end by themselves, so a turn is over after the clip's length
    // of one second.
    clip->end = AnimationClip::End::Repeat;
    clip->Add("", AnimationClip::PositionX, {Curve::Linear, {{0, 0}, {1, 1}}});
    player.Add(clip);
  }
  // Half a second into a turn, so the checks at 1.5, 2.5 and 3.5 seconds stay clear of the
  // changes. "00_Rest" takes no turn here.
  stage.Run(1.5);
  EXPECT_TRUE(player.Playing("Wave"));
  stage.Run(1);
  EXPECT_TRUE(player.Playing("Bow"));
  stage.Run(1);
  EXPECT_TRUE(player.Playing("Wave"));
  element.SetActive(false);
  stage.Run(2);
  element.SetActive(true);
  for (const char* name : {"Bow", "Wave"}) {
    stage.Run(1);
    EXPECT_TRUE(player.Playing(name)) << "after it was hidden";
  }
  view.Keep(ModelClips::Call, false);
  stage.Run(2);
  EXPECT_FALSE(player.Playing() || clips.Playing());
}
