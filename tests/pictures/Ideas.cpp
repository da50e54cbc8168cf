/*
 * Makes ready-made activities in the Studio and photographs them as visitors find them, along with
 * the windows they are chosen from. The blocks switch editing on to make something, switch it off
 * to see it without the editing tools, then stand the player at a computed place and heading.
 * Headings come from atan2(x, z), so 0 looks along z.
 */
#include "tests/support/app/Ideas.h"

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/templates/HowItStarts.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// What people see who come into the Studio, where one activity stands beside another.
PICTURE("ideas-beside") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  Picture::Edit(mila);
  mila.Run(1);
  for (const char* activity : {"quizZone", "safety"}) MakeIdea(mila, activity);
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  const SpawnManager::Place& door = SpawnManager::Instance->spawnPosition;
  // Turns on the spot at the door, so the three views share one place and differ by a quarter
  // turn.
  for (const auto& [side, turn] : {std::pair{"ahead", 0.0f}, {"right", 90.0f}, {"left", -90.0f}}) {
    PlayerMovement::Stand(door.position, door.heading + turn);
    Picture::Save(mila, std::string("ideas-beside-") + side, 2);
  }
}

// Who has three chests before them, close together, and each can be opened.
PICTURE("ideas-chests") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  Picture::Edit(mila);
  mila.Run(1);
  MakeIdea(mila, "escape");
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  std::vector<const Node*> chests;
  // Gathered after the activity was made and kept in the order of the records, which also numbers
  // the files from 1.
  for (const RuntimeMadeObject* one : QueltRecords::All("control")) chests.push_back(&one->node());
  mila.Run(6);  // until the new task has been read
  for (size_t i = 0; i < chests.size(); ++i) {
    const Vector3 before = chests[i]->forward();
    // Stands 1.3 before the chest on the side it faces and looks back at it. For a chest facing
    // (0, 0, 1) that is 1.3 along z with a heading of half a turn.
    PlayerMovement::Stand(chests[i]->position() + Vector3{before.x, 0, before.z} * 1.3f,
                          std::atan2(-before.x, -before.z) * ToDegrees);
    Picture::Save(mila, "ideas-chests-" + std::to_string(i + 1), 2);
  }
}

// Ready-made activities, an escape room as it stands there, and how a quiz starts; on a phone in French.
PICTURE("ideas") {
  // The phone pass leaves out the escape room, which is made on the desktop pass alone.
  for (const bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    Picture::SetSize(phone ? Vector2{844, 390} : Vector2{1280, 720});
    const std::string end = phone ? "-phone" : "";
    if (!mila.EnterStudio() || !mila.Appear()) return;
    Quelt::UI::QueltLoc::SetLanguage(phone ? "fr" : "en");
    Picture::Edit(mila);
    mila.Run(1);
    QueltRecipes::Open();
    mila.Run(0.6);
    Picture::Save(mila.stage, "ideas" + end);
    if (!phone) {
      Picture::Press(mila, "Idea_escape");
      Node& window = mila.stage.Find("QueltRecipesUI");
      // The window is still open here; its check.go turns up once the activity has been made, and
      // that is the sign to go on.
      mila.Until([&] { return window.Find("check.go"); });
      mila.Run(0.5);
      Picture::Save(mila.stage, "ideas-made");
      QueltRecipes::Close();
      mila.Run(1);
      Picture::Save(mila.stage, "ideas-escape");
      QueltEditPresenter::Ensure().Session().SetEditing(false);
      // Takes the last gate and the last point in the records; way leads from the one to the
      // other.
      const Vector3 barrier = QueltRecords::All("gate").back()->node().position(),
                    way = QueltRecords::All("point").back()->node().position() - barrier;
      // Two units before the barrier on the side away from the point, looking through it. If way
      // is (0, 0, 3), the player stands at z - 2 with heading 0.
      PlayerMovement::Stand(barrier - Vector3{way.x, 0, way.z}.Unit() * 2, std::atan2(way.x, way.z) * ToDegrees);
      Picture::Save(mila, "ideas-escape-out", 2);
      // Editing was switched off for the view outside; the quiz start below expects it on, as it
      // still is on a phone.
      Picture::Edit(mila);
    }
    QueltRecipes::Close();
    HowItStarts::Open({.titleKey = "start.quiz.title", .name = "Planets"});
    mila.Run(0.6);
    Picture::Save(mila.stage, "ideas-start" + end);
  }
}
