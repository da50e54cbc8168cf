/*
 * Enters one space per picture case as a new visitor, and either photographs it from chosen spots
 * or sits on its chairs and joins the shots into one strip. Visit and SitEverywhere hold the whole
 * course, while the cases below them only supply names and places. Both leave without a picture if
 * entering or appearing fails, and send the visitor home at the end.
 */
#include "app/activity/seats/QueltSitting.h"
#include "app/classroom/props/ChairSystem.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "base/Text.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

using Quelt::Creator::QueltSitting;

namespace {

// The plan's x runs against the world's, so Visit negates it. The height of "from" lifts the feet,
// but that of "to" is not used, since people look level.
struct View {        // in the plan's axes
  Vector3 from, to;  // feet
};

// A scene by its title, or without one the ready-made space of that name: from where one arrives, and from further
// places where people stand, as they see it who walk about there.
void Visit(const std::string& name, const std::string& title, const std::vector<View>& views) {
  // Declared before the visitor, so it is destroyed after her.
  const HiddenDisplay display;
  Visitor mila;
  Picture::SetSize({1280, 720});
  // With a title, the comma starts that scene from its row in the list first, and the result is
  // then that of Arrive alone.
  const bool there = title.empty() ? mila.EnterReadyMade(name)
                                   : (mila.Row(mila.FindScene(title)).startOnlineDirectly(), mila.Arrive());
  if (!there || !mila.Appear()) return;
  const std::string picture = "visit-" + Text::Lower(name);
  Picture::Save(mila, picture, 4);
  if (SDK_Chimie_Main* practical = SDK_Chimie_Main::Instance.Get())  // its menu lies over the room
    practical->node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  int number = 0;
  for (const auto& [from, to] : views) {
    // Going from -4.6, 9 to -5.7, 11.5 in the plan puts the feet at x 4.6, z 9 in the world, 5 cm
    // up, and the look goes along 1.1, 2.5. The x difference is taken as from minus to because
    // both ends are mirrored.
    PlayerMovement::Stand({-from.x, from.y + 0.05f, from.z},
                          Quaternion::Looking(Vector3{from.x - to.x, 0, to.z - from.z}).ToEuler().y);
    // The number is raised before use: the view on arrival has no number, and the first of the
    // list ends in "-1".
    Picture::Save(mila, picture + "-" + std::to_string(++number), 2);
  }
  mila.GoHome();
}

// On each chair of a ready-made space, looking ahead: people see themselves.
void SitEverywhere(const std::string& space) {
  const HiddenDisplay display;
  Visitor mila;
  Picture::SetSize({480, 270});
  if (!mila.EnterReadyMade(space) || !mila.Appear()) return;
  ChairSystem& chairs = *ChairSystem::Here;
  std::vector<Pixels> seen;
  for (int chair = 0; chair < chairs.PlaceCount(); ++chair) {
    chairs.SitDown(chair);
    if (!QueltSitting::IsSitting()) continue;  // it stands there only when the room is set in another way
    mila.Until([] { return QueltSitting::phase() == QueltSitting::Phase::Seated; }, 20);
    CameraOrbit& view = *CameraOrbit::Current();
    // The camera is set anew for each chair, to the chair's own heading and the starting value of
    // the other angle, so no shot depends on where the last one looked.
    view.xDeg = chairs.PlaceTurn(chair).ToEuler().y;
    view.yDeg = *view.initRotY;
    mila.Run(2);
    seen.push_back(Frames::Picture());
    QueltSitting::StandUp();
    // Without this wait the visitor could still count as sitting from the last chair, and the
    // check after the next SitDown would tell nothing about the new one.
    mila.Until([] { return !QueltSitting::IsSitting(); }, 10);
  }
  // Chairs that were passed over leave no gap, so a picture's place in the strip need not be the
  // chair's number.
  Picture::SaveStrip("sitting-" + Text::Lower(space) + ".png", seen, 4);
  mila.GoHome();
}

}  // namespace

PICTURE("visit-aid") {
  Visit("aid", "What comes first",
        {{{-2.4f, 0, 8}, {-2.4f, 0, 12}}, {{-4.6f, 0, 9}, {-5.7f, 0, 11.5f}}, {{-2.4f, 0, 14}, {-1, 0, 8}}});
}

PICTURE("visit-sunstroke") {
  Visit("sunstroke", "Sunstroke",
        {{{2, 0, 5.5f}, {6, 0, 5.5f}}, {{2.6f, 0, 9}, {4.2f, 0, 6.5f}}, {{6, 0, 6}, {0, 0, 7}}});
}

// The third spot is raised: a height of 0.15 puts the feet at 0.2.
PICTURE("visit-pond") {
  Visit("pond", "By the pond",
        {{{0, 0, 6}, {0, 0, 12}}, {{-6, 0, 5}, {2, 0, 12}}, {{-2.3f, 0.15f, 11.8f}, {3, 0, 14}}});
}

PICTURE("visit-laboratory") {
  Visit("laboratory", "Light and reactions",
        {{{4.65f, 0, -3.4f}, {4.65f, 0, -1}}, {{-3, 0, 0.5f}, {-5, 0, -2}}, {{0, 0, 2.5f}, {0, 0, -5}}});
}

PICTURE("visit-film") {
  Visit("film", "The film of the month",
        {{{0, 0, 0.6f}, {6, 0, 1.5f}}, {{-2.6f, 0, 0.4f}, {-2.6f, 0, -3}}, {{4, 0, 1}, {-4, 0, -1}}});
}

PICTURE("visit-reception") {
  Visit("reception", "The old reception",
        {{{0, 0, 3.2f}, {0, 0, 5}}, {{-2.2f, 0, 2.4f}, {-3.4f, 0, 4.6f}}, {{-1.6f, 0, 3.7f}, {3.6f, 0, 3.4f}}});
}

PICTURE("visit-morning") {
  Visit("morning", "Morning in the studio",
        {{{0, 0, 2.6f}, {0, 0, -4}}, {{3.6f, 0, 2}, {-3, 0, -3}}, {{-2, 0, 9.5f}, {-2, 0, 14}}});
}

// Three of the views start at a height of 2.55. Their goals at height 0 don't tilt the look
// downwards, as only x and z count for it.
PICTURE("visit-door") {
  Visit("door", "Behind the door",
        {{{4.4f, 2.55f, -2.6f}, {4.4f, 0, -4.4f}},
         {{4.4f, 2.55f, -2.6f}, {-2, 0, 3}},
         {{2.9f, 2.55f, -2.4f}, {6, 0, -3.4f}},
         {{-0.4f, 0, 0.6f}, {4.4f, 0, -3}}});
}

// An empty title chooses the ready-made space of this name.
PICTURE("visit-studio") {
  Visit("Studio", "", {{{0, 0, 2.6f}, {0, 0, -4}}, {{-4, 0, 0}, {4, 0, 0.5f}}, {{3.6f, 0, 2}, {-3, 0, -3}}});
}

PICTURE("visit-escape") {
  Visit("Escape", "", {{{-10.4f, 0, 2.6f}, {-15, 0, -2}}, {{-7.8f, 0, 2.4f}, {-2, 0, -1}}, {{11, 0, 0}, {16, 0, 3}}});
}

PICTURE("visit-museum") {
  Visit("Museum", "", {{{6.4f, 0, 3.8f}, {-3, 0, -1}}, {{0.8f, 0, 1.6f}, {1.6f, 0, 4}}, {{0.6f, 0, 7}, {-2, 0, 14}}});
}

PICTURE("visit-practical") {
  Visit("Practical", "",
        {{{-3.4f, 0, 0.4f}, {0, 0, 2.4f}}, {{2.2f, 0, 0.8f}, {-1, 0, 2.6f}}, {{0, 0, -3}, {-4, 0, 2}}});
}

PICTURE("sitting-studio") { SitEverywhere("Studio"); }
PICTURE("sitting-laboratory") { SitEverywhere("Laboratory"); }
PICTURE("sitting-escape") { SitEverywhere("Escape"); }
PICTURE("sitting-museum") { SitEverywhere("Museum"); }
