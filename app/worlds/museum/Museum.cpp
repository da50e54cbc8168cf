/*
 * Fits out the museum from the places and pieces of the plan and offers a tool for the listening
 * exercise. Find() has a museum built once, and Build() adds the attractions and then the poems.
 * The exercise lives in a room record: its text is the limit, and an empty one means that it is
 * off. The tool writes it, and FollowExercise() passes it to the players.
 */
#include "app/worlds/museum/Museum.h"

#include "app/network/hub/RoomEntries.h"
#include "app/room/Leading.h"
#include "app/room/RoomTool.h"
#include "app/worlds/CarriedPiece.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/museum/CartelClick.h"
#include "app/worlds/museum/CutManager.h"
#include "app/worlds/museum/LaserActivator.h"
#include "app/worlds/museum/PinsManager.h"
#include "app/worlds/museum/PoemWindow.h"
#include "app/worlds/museum/Rotator.h"
#include "app/worlds/museum/SDK_Poesie_AudioBirds.h"
#include "app/worlds/museum/SDK_Poesie_AudioPlayerManager.h"
#include "app/worlds/museum/SDK_Poesie_AudioTriggering.h"
#include "app/worlds/museum/SDK_Poesie_SpeakerManager.h"
#include "app/worlds/museum/Scissor.h"
#include "base/Numbers.h"

using Quelt::Creator::QueltCreatorNet, Quelt::Creator::RoomRecord;

namespace {
constexpr const char *Exercise = "museum.listens", *Times = "3";  // how often everybody may listen to poems
PerRun<Own<RoomRecord<std::string>>> exercise;
bool IsExercise() { return !QueltCreatorNet::RoomInfo(Exercise).empty(); }

void FollowExercise() {
  // The record may change before a museum or its players exist; AddPoems() catches up on that.
  auto* players = Museum::Instance ? Museum::Instance->node().Below<SDK_Poesie_AudioPlayerManager>() : nullptr;
  if (players) players->SetLimit(Numbers::ParseInt(QueltCreatorNet::RoomInfo(Exercise)));
}
}  // namespace

void Museum::AddTools() {
  exercise = Make<RoomRecord<std::string>>(Exercise);
  (*exercise)->Changed.Listen(Action<>(&FollowExercise));
  // One press sets the limit of 3 and the next clears it, because press writes the opposite of
  // what IsExercise() finds.
  RoomTools::Add(
      {.id = "listening",
       .group = RoomTool::Group::Leading,
       .order = 8,
       .icon = "headphones",
       .label = "museum.exercise",
       .tip = "museum.exercise.line",
       .press =
           [] { QueltCreatorNet::SetRoomInfo(Exercise, IsExercise() ? RoomValue() : RoomValue(std::string(Times))); },
       .shown = [] { return Instance && QueltCreatorNet::Online() && Leading::May(); },
       .lit = &IsExercise});
}

void Museum::Find(Node& root, SpaceWalk& walk) {
  // built_ keeps a second walk over the same root from adding everything twice.
  if (auto* museum = root.Get<Museum>(); museum && !museum->built_) museum->Build(walk);
}

void Museum::Build(SpaceWalk& walk) {
  // Set before AddPoems(), whose call to FollowExercise() finds the players through it.
  Instance = this;
  built_ = true;
  node().AddChild("Bowling").Add<PinsManager>().Share(walk);
  node().AddChild("Ribbon").Add<CutManager>();
  WorldPlan::Piece("scissors").Add<Scissor>();
  CarriedPiece::Share(walk);
  WorldPlan::Piece("laser").Add<LaserActivator>();
  // Only the picture of the globe turns; its collider stays.
  WorldPlan::Piece("earth").children().front()->Add<Rotator>([](Rotator& made) { made.rotation = Up * -6; });
  // The place's what names the exhibit, from which CartelClick derives its texts and its picture.
  for (const FurnishedSpace::Place& label : WorldPlan::Places("labels"))
    WorldPlan::AddAt(node(), "Label", label).Add<CartelClick>([&](CartelClick& made) { made.exhibit = label.what; });
  AddPoems();
}

void Museum::AddPoems() {
  auto& speaker = WorldPlan::AddAt(node(), "Speaker", WorldPlan::Place("speaker")).Add<SDK_Poesie_SpeakerManager>();
  int number = 0;
  for (const FurnishedSpace::Place& arch : WorldPlan::Places("poems")) {
    WorldPlan::AddAt(node(), "Poem", arch).Add<SDK_Poesie_AudioTriggering>([&](SDK_Poesie_AudioTriggering& made) {
      made.poem = ++number;
      made.speakerManager = speaker;
    });
  }
  auto& players = node().AddChild("Players").Add<SDK_Poesie_AudioPlayerManager>(
      [&](SDK_Poesie_AudioPlayerManager& made) { made.speakerManager = speaker; });
  // The listener hears only of changes, so a limit set earlier has to be applied here, once the
  // players exist.
  FollowExercise();
  // Stones count from 1 again: the first stone gets the number of the first arch, so the plan has
  // to list both in the same order.
  number = 0;
  for (const FurnishedSpace::Place& stone : WorldPlan::Places("poem stones")) {
    WorldPlan::AddAt(node(), "Stone", stone).Add<PoemWindow>([&](PoemWindow& made) {
      made.poem = ++number;
      made.players = players;
    });
  }
  for (const FurnishedSpace::Place& house : WorldPlan::Places("sound"))
    WorldPlan::AddAt(node(), "Birds", house).Add<SDK_Poesie_AudioBirds>();
}
