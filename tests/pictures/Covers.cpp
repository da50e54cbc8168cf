/*
 * Takes cover pictures from descriptions of an eye, a target and some people. Rooms are shown on a
 * bare stage; scenes are entered by a visitor; ideas are made in the studio and first turned into
 * the same kind of description. All three ways end in Shoot, which renders once at twice the saved
 * size. Descriptions keep to the plan's axes until the last moment, when x is mirrored for the
 * world, so anything measured in the world has to be mirrored back before it goes into one.
 */
#include "app/activity/present/CutscenePlayer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/controls/Control.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Quality.h"
#include "engine/render/Renderer.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/PutPeople.h"
#include "tests/support/app/Ideas.h"
#include "tests/support/app/PlanetsLesson.h"

// What the cards of the first spaces and scenes show, as assets/catalogue/covers/*.webp, 960 x 540. In the plan's axes.
// Those of ideas are assets/QUELT/Pictures/Ideas/*.webp, 640 x 240.

namespace {

// One picture: where it is seen from, what it looks at, the field of view in degrees, and who is
// there. Only name, eye, target, angle and people are given for a plain cover; the rest has
// defaults.
struct Cover {
  const char* name;
  Vector3 eye, target;
  float angle;
  std::vector<FurnishedSpace::Place> people;
  // Handed on to PutPeople along with the people.
  uint32_t look = 1;
  // Names of groups directly below the room that are switched off. Only ShootRoom heeds it.
  std::vector<std::string> without = {};
  // The furnished space that people are placed in. For a scene it may be empty, and then none is
  // read.
  const char* space = "studio";
  std::optional<Vector3> lantern = {};  // shines as it does for whoever comes near
  // Height of the drawing, which is halved on saving: 1080 gives 540.
  int height = 1080;
};

// Multiplying by it twice changes nothing, so it serves for the way back as well.
constexpr Vector3 Turned{-1, 1, 1};  // from the plan's axes to those of the world

// Where nobody has been yet: other pictures leave their things in the first scenes.
class NewService {
 public:
  // The service is a member and so is already running when its address is read. A visitor made
  // after this goes there, which is why callers declare the NewService before their Visitor.
  NewService() { Visitor::Elsewhere = Online::Place{service_.address(), service_.Certificate()}; }
  // Runs before the service itself is destroyed, so the address is given up while it still
  // answers.
  ~NewService() { Visitor::Elsewhere.reset(); }
  // A copy would clear the shared address when it went, while the first one still needed it.
  NewService(const NewService&) = delete;

 private:
  ServiceProcess service_{true};
};

// Mirrors the people into the world's axes: x changes sign, and so does the heading, since a
// mirror reverses the sense of turning. This is done on a copy, so the cover stays in the plan's
// axes.
void PutPeople(Stage& stage, const FurnishedSpace& space, const Cover& cover) {
  std::vector<FurnishedSpace::Place> people = cover.people;
  for (FurnishedSpace::Place& person : people) {
    person.position.x *= -1;
    person.heading *= -1;
  }
  PutPeople(stage, space, people, cover.look);
}

// Draws at 1920 across with four samples and halves the result, which smooths edges further and
// gives 960. The camera and its node are made for this one picture and removed at once.
void Shoot(Stage& stage, const Cover& cover) {
  const auto target = Make<RenderTarget>(1920, cover.height, TargetOptions{.samples = 4});
  Node& place = stage.Add("Cover");
  place.SetLocalPose(cover.eye * Turned, Quaternion::Looking((cover.target - cover.eye) * Turned), One);
  place.Add<Camera>([&](Camera& camera) {
    // Copied first, since the lines below replace some of what comes with it: angle, target and
    // whether it is enabled.
    if (const Camera* main = Camera::Main()) camera.CopyFrom(*main);
    camera.fieldOfView = cover.angle;
    camera.SetTarget(target);
    camera.SetEnabled(false);  // it draws only this once
  });
  place.Get<Camera>()->Render();
  Device::Read(*target).Halved().SavePng(Picture::Path(std::string("cover-") + cover.name + ".png"));
  DestroyNow(place);
}

// A room by itself, with people in it.
void ShootRoom(const Cover& cover) {
  Stage stage;
  Quality::Set("Desktop High");
  FurnishedSpace space;
  // Read returns what went wrong; if there is anything, no picture is made.
  if (!FurnishedSpace::Read(cover.space, space).empty()) return;
  Node& home = stage.Add("Space");
  space.Show(home);
  std::vector<std::string> without = cover.without;
  const std::vector<std::string> arrangements = space.Arrangements();
  // Arrangements are different settings of the same room, so only the first is kept: of rows, open
  // and groups, the last two would be hidden. The check for an empty list also keeps begin() + 1
  // within bounds.
  if (!arrangements.empty()) without.insert(without.end(), arrangements.begin() + 1, arrangements.end());
  for (Node* group : home.children()) group->SetActive(!std::ranges::count(without, group->name));
  PutPeople(stage, space, cover);
  // Lets the room and the people take their places before they are drawn.
  stage.Frame();
  Shoot(stage, cover);
}

// Switches off the node of each Part in the scenes, and with it whatever hangs below that node.
// The parts are not removed.
template <class Part>
void Hide() {
  for (const Scene* scene : Scenes::All()) {
    for (Part* part : scene->top().template AllBelow<Part>()) part->node().SetActive(false);
  }
}

// A scene as learners find it, without whoever plays here, and without what hangs in it to be read or pressed.
void ShootScene(Visitor& visitor, const Cover& cover) {
  FurnishedSpace space;
  // An empty name skips the reading, and the people are then placed with an empty space. A name
  // that cannot be read means no picture.
  if (*cover.space && !FurnishedSpace::Read(cover.space, space).empty()) return;
  PutPeople(visitor.stage, space, cover);
  if (cover.lantern) {
    Node& lantern = visitor.stage.Add("Lantern");
    // Given in the plan's axes like the eye, so it is mirrored too.
    lantern.SetLocalPosition(*cover.lantern * Turned);
    lantern.Add<Light>([](Light& light) {
      light.color = {1, 0.78f, 0.5f};
      light.intensity = 2.5f;
    });
  }
  // Only the drawing of the player is switched off; the player itself stays active while the scene
  // runs on.
  for (Renderer* part : PlayerMovement::Instance()->node().AllBelow<Renderer>()) part->SetEnabled(false);
  // What appears during this second is caught by the hiding below. Nothing runs between the hiding
  // and the picture, so nothing can show itself again.
  visitor.Run(1);
  Hide<Quelt::Creator::CreatorBillboard>();
  Hide<QueltTagFacing>();
  Hide<QueltWorldPrompt>();
  Hide<QueltOutlineShell>();
  Hide<Button>();
  Shoot(visitor.stage, cover);
}

// Enters the scene with this title on a service of its own, then hands over to the version above.
// If the visitor does not arrive or appear, there is no picture.
void ShootScene(const char* title, const Cover& cover) {
  const NewService service;
  Visitor mila;
  Quality::Set("Desktop High");
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene(title)).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear()) return;
  // Gives the scene six seconds to get going.
  mila.Run(6);
  ShootScene(mila, cover);
  mila.GoHome();
}

// An idea as it stands in the studio, seen by whoever comes up to one of its things: metres to the right of it, up, and
// before it.
struct IdeaCover {
  const char *id, *thing;
  Vector3 eye, target;
  uint32_t look = 0;    // of who stands beside it; 0: nobody
  Vector2 stands = {};  // to the right, and before it
  float turn = 0;       // degrees, from looking at it
};

// Makes the idea in the studio, finds the named thing in it, and turns the places measured from
// that thing into a Cover for ShootScene.
void ShootIdea(const IdeaCover& idea) {
  const NewService service;
  Visitor mila;
  Quality::Set("Desktop High");
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  Picture::Edit(mila);
  mila.Run(1);
  MakeIdea(mila, idea.id);
  // Editing ends before the picture, so that the idea is seen as visitors see it.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  const auto& all = *RuntimeMadeObject::All;
  // Searched from the end, so of several things with the same name the last in the list is taken,
  // not one that stood there earlier.
  const auto found = std::ranges::find(all.rbegin(), all.rend(), idea.thing, &RuntimeMadeObject::myName);
  if (found == all.rend()) return;
  const Node& middle = (*found)->node();
  // In degrees around the vertical: 0 when it faces along z, 90 when it faces along x.
  const float heading = std::atan2(middle.forward().x, middle.forward().z) * ToDegrees;
  // Turns a place measured from the thing into the plan's axes, with heights counted from the
  // floor. For a thing at x 2, z 3 with heading 0, {0.5, 1.6, 4.3} becomes {1.5, 1.6, 7.3} in the
  // world and {-1.5, 1.6, 7.3} in the plan.
  const auto seen = [&](Vector3 from) {
    const Vector3 floor{middle.position().x, 0, middle.position().z};
    return (floor + Quaternion::Around(Up, heading) * Vector3{-from.x, from.y, from.z}) * Turned;
  };
  // Kept in a variable because the cover holds only a pointer to its characters.
  const std::string name = std::string("idea-") + idea.id;
  Cover cover{name.c_str(), seen(idea.eye), seen(idea.target), 38, {}, idea.look};
  cover.height = 720;
  // Headings are mirrored later, so 180 - heading becomes heading - 180 in the world: the person
  // faces against the thing's front, and turn moves them from there. For heading 90 and turn 0
  // that is -90.
  if (idea.look) cover.people = {{seen({idea.stands.x, 0, idea.stands.y}), 180 - heading + idea.turn, "idle"}};
  ShootScene(mila, cover);
}

}  // namespace

PICTURE("covers") {
  // The picture from above looks down from a height of 13.6, so it leaves out the groups overhead
  // and lamps, which would be in the way. The last two covers name their own space; the others use
  // the studio.
  const std::vector<Cover> covers{
      {"welcome",
       {-5.5f, 1.55f, 0.9f},
       {2, 1.25f, -0.2f},
       50,
       {{{-1.9f, 0, -0.1f}, -80, "wave"},
        {{0.42f, 0, -2.62f}, 8, "sit"},
        {{4.25f, 0, -0.42f}, -82, "talk"},
        {{-1.14f, 0, 1.9f}, 49, "sit"}},
       0},
      {"reading",
       {2.3f, 1.45f, 0.9f},
       {0.75f, 0.62f, -2.5f},
       46,
       {{{0.42f, 0, -2.62f}, 8, "sit"}, {{1.3f, 0, -2.62f}, -8, "sit"}, {{2.7f, 0, -1.2f}, -72, "sit"}},
       21},
      {"board", {2.5f, 1.55f, -1.5f}, {5.95f, 1.42f, -0.35f}, 52, {{{5.0f, 0, -0.1f}, -100, "talk"}}, 33},
      {"table",
       {1.15f, 1.35f, 1.75f},
       {-0.85f, 0.86f, 2.45f},
       46,
       {{{-1.14f, 0, 1.9f}, 49, "sit"}, {{-1.07f, 0, 3.06f}, 143, "sit"}},
       8},
      {"terrace",
       {0.9f, 1.6f, 8.1f},
       {-1.9f, 1.1f, 2.5f},
       58,
       {{{-1.2f, 0, 6.2f}, 60, "talk2"}, {{-0.2f, 0, 6.6f}, -100, "idle"}},
       14},
      {"above",
       {-9, 13.6f, 14.2f},
       {0.3f, 0.2f, 1.2f},
       38,
       {{{-1.55f, 0, -0.3f}, -72, "wave"},
        {{0.42f, 0, -2.62f}, 8, "sit"},
        {{4.25f, 0, -0.42f}, -82, "talk"},
        {{-1.6f, 0, 6.6f}, -150, "idle"},
        {{-3.6f, 0, 7.2f}, 150, "idle"},
        {{-3.1f, 0, 0.5f}, 90, "walk"}},
       40,
       {"overhead", "lamps"}},
      {"gallery",
       {5.5f, 4.1f, -2.3f},
       {-2.5f, 0.5f, 1.6f},
       60,
       {{{-1.55f, 0, -0.3f}, 60, "idle"}, {{-0.7f, 0, 0.4f}, -140, "talk"}},
       17},
      {"nook", {2.95f, 3.95f, -2.1f}, {4.9f, 3.05f, -3.5f}, 62, {{{4.05f, 2.55f, -2.72f}, 150, "sit"}}, 19},
      {"library", {-0.6f, 1.5f, 0.4f}, {3.0f, 1.5f, -4.4f}, 50, {{{2.15f, 0, -3.3f}, 170, "idle"}}, 26},
      {"escape",
       {-8.55f, 1.75f, 2.45f},
       {-2.2f, 1.3f, -0.8f},
       64,
       {{{-6.75f, 0, -2.1f}, -140, "talk"},
        {{-5.3f, 0, 0.55f}, -70, "wave"},
        {{-3.2f, 0, -2.1f}, -160, "idle"},
        {{-3.9f, 0, 2.35f}, 15, "talk2"}},
       8,
       {},
       "escape"},
      {"museum",
       {-7.9f, 1.95f, 1.15f},
       {1.6f, 1.32f, -1.75f},
       64,
       {{{-5.9f, 0, -3.3f}, 80, "idle"},
        {{-4, 0, 0.35f}, -72, "wave"},
        {{0.9f, 0, 2.75f}, -10, "talk"},
        {{-0.75f, 0, 2.5f}, 20, "idle"},
        {{2.4f, 0, -0.3f}, -140, "talk"}},
       12,
       {},
       "museum"},
  };
  // Each room gets a fresh stage, so nothing hidden or placed for one cover shows in another.
  for (const Cover& cover : covers) ShootRoom(cover);
}

PICTURE("cover-scene-planets") {
  const NewService service;
  Visitor mila;
  Quality::Set("Desktop High");
  Picture::SetSize({1280, 720});
  PlanetsLesson lesson{mila};
  if (!lesson.Enter()) return;
  // The lesson is played up to its view: the lever is pulled at step 11, which leads to 12, and
  // step 13 is entered only after the sky has changed.
  lesson.GoTo(11);
  PlanetsLesson::Control("Lever").Pressed();
  lesson.Reaches(12);
  lesson.WaitUntil(16);  // until then, the sky changes
  lesson.GoTo(13);
  // Waits for the cutscene to end, but for no longer than 60 seconds.
  mila.Until([] { return Quelt::Creator::CutscenePlayer::Watching().empty(); }, 60);
  // The visitor is already in the scene, so the version that takes one is called.
  ShootScene(mila, {"planets",
                    {-2, 1.3f, 1.9f},
                    {1.3f, 2.5f, -0.5f},
                    52,
                    {{{-0.15f, 0, 1}, 75, "point"}, {{0.35f, 0, 0.35f}, 60, "idle"}},
                    14});
}

PICTURE("cover-scene-film") {
  ShootScene("The film of the month",
             {"film",
              {1.1f, 1.6f, 0.7f},
              {5.95f, 1.55f, 1.5f},
              50,
              {{{3.3f, 0, 0.75f}, 85, "idle"}, {{3.2f, 0, 1.6f}, 60, "laugh"}, {{3.5f, 0, 2.45f}, 110, "talk"}},
              52});
}

// Both people stand at -0.36, below the level of the studio's floor.
PICTURE("cover-scene-garden") {
  ShootScene("What comes first", {"garden",
                                  {-0.6f, 2.05f, 7.2f},
                                  {-2.6f, 0.95f, 11.5f},
                                  50,
                                  {{{-1.5f, -0.36f, 10.4f}, 168, "wave"}, {{-3.5f, -0.36f, 10.3f}, 165, "phone"}},
                                  14});
}

PICTURE("cover-scene-parasol") {
  ShootScene("Sunstroke", {"parasol",
                           {1.7f, 1.5f, 7.9f},
                           {4.5f, 1, 5.4f},
                           48,
                           {{{4.6f, 0, 5.4f}, -70, "sit"}, {{3.6f, 0, 5.3f}, 95, "show_this"}},
                           17});
}

// The space is empty: the people here are placed without any furnished room.
PICTURE("cover-scene-pond") {
  ShootScene("By the pond", {"pond",
                             {1.6f, 1.6f, 2.2f},
                             {0.8f, 1.05f, 12},
                             50,
                             {{{-0.9f, 0, 5.6f}, 10, "idle"}, {{-0.1f, 0, 5.8f}, -10, "point"}},
                             8,
                             {},
                             ""});
}

// Again without a furnished space, and the only cover with a lantern, which lights the corner near
// it in a warm colour.
PICTURE("cover-scene-reception") {
  ShootScene("The old reception", {"reception",
                                   {0.5f, 1.55f, 1.1f},
                                   {-0.95f, 1.12f, 5},
                                   50,
                                   {{{0.1f, 0, 5.9f}, 190, "wave"}, {{-1.6f, 0, 3.7f}, 35, "idle"}},
                                   26,
                                   {},
                                   "",
                                   Vector3{-3.4f, 1.6f, 4.6f}});
}

PICTURE("cover-scene-laboratory") {
  ShootScene("Light and reactions", {"laboratory",
                                     {2.7f, 1.7f, -0.1f},
                                     {4.6f, 1.12f, -2},
                                     44,
                                     {{{3.9f, 0, -2.9f}, 20, "think"}, {{5.2f, 0, -2.9f}, -20, "point"}},
                                     5,
                                     {},
                                     "laboratory"});
}

PICTURE("cover-scene-arrival") {
  ShootScene("Morning in the studio", {"arrival",
                                       {-5, 1.55f, 2.6f},
                                       {2, 1.2f, -1.1f},
                                       54,
                                       {{{-2.5f, 0, 1.1f}, -72, "wave"},
                                        {{0.42f, 0, -2.62f}, 8, "sit"},
                                        {{1.3f, 0, -2.62f}, -8, "sit"},
                                        {{4.25f, 0, -0.42f}, -82, "talk"}},
                                       61});
}

// Seen from 0.5 to the right of the thing, 1.6 up and 4.3 before it. The person stands 0.8 to its
// left and 0.8 before it, turned 30 degrees away from facing it squarely.
PICTURE("cover-idea-quizZone") {
  ShootIdea({"quizZone", "Not so fast!", {0.5f, 1.6f, 4.3f}, {0.1f, 0.8f, 0}, 14, {-0.8f, 0.8f}, -30});
}
PICTURE("cover-idea-visit") {
  ShootIdea({"visit", "Side table", {1.4f, 1.6f, 3.6f}, {-0.1f, 0.75f, 0}, 21, {-0.9f, 0}, -50});
}
PICTURE("cover-idea-story") {
  ShootIdea({"story", "Low table", {0.7f, 1.6f, 3}, {0, 0.85f, 0}, 8, {-0.9f, -0.4f}, -60});
}
PICTURE("cover-idea-classroom") {
  ShootIdea({"classroom", "Whiteboard on wheels", {0.9f, 1.6f, 4}, {-0.2f, 1.05f, 0}, 33, {1.15f, 0.3f}, -150});
}
PICTURE("cover-idea-tour") { ShootIdea({"tour", "Globe", {0.9f, 1.6f, 3.4f}, {0.8f, 0.8f, 0}, 17, {0.9f, -0.3f}, 70}); }
PICTURE("cover-idea-teams") {
  ShootIdea({"teams", "Large dice", {1, 1.6f, 3.5f}, {0, 0.75f, 0}, 26, {-0.9f, 0.1f}, -50});
}
PICTURE("cover-idea-escape") {
  ShootIdea({"escape", "Yellow chest", {1, 1.6f, 3.2f}, {0, 0.85f, 0}, 5, {-1.1f, 0.8f}, -40});
}
PICTURE("cover-idea-safety") {
  ShootIdea({"safety", "A blocked extinguisher", {2.7f, 1.6f, 2.2f}, {-0.1f, 0.8f, 0.2f}, 19, {-1, 0.5f}, -70});
}
// No look is given, so it stays 0 and nobody stands beside the till.
PICTURE("cover-idea-shop") { ShootIdea({"shop", "Till", {1.5f, 1.6f, 3}, {-0.4f, 1.05f, -0.5f}}); }
