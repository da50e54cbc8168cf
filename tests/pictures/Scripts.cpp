/*
 * Follows the script on the studio's globe through what a visitor sees of it. One picture clicks
 * the globe and shoots the turn and the words step by step. The other first writes an endless
 * script into the service's database, lets two devices in, then kills one device and the service
 * in turn while it samples the globe's angle and two variables. Both wait until the globe's page
 * is running before they look up any node.
 */
#include <cstdio>

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Camera.h"
#include "service/storage/Database.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/Visitor.h"

namespace {

// Beside the globe, with the words on the wall behind it.
void StandByTheGlobe(const Node& globe) {
  // The globe lies 2 away, at (-1.6, 0, -1.2) from the player, so the heading is atan2(-1.6,
  // -1.2), about -127 degrees. The camera swings 25 degrees further, so it doesn't look along the
  // same line as the player.
  const Vector3 beside = globe.position() + Vector3{1.6f, 0, 1.2f}, way = globe.position() - beside;
  const float heading = std::atan2(way.x, way.z) * ToDegrees;
  PlayerMovement::Stand({beside.x, 0, beside.z}, heading);
  CameraOrbit::Current()->xDeg = heading + 25;
}

// In place of what the studio's page does: the globe turns for ever, and the words on the wall count.
// Answers which words.
std::string KeepEndlessScript(const ServiceProcess& service) {
  UnifiedPageDocument page;
  int scene = 0;
  {
    // The database and its rows end with this block, so this handle is gone before KeepPage
    // writes. What is needed later, the page and its scene, is copied out first.
    Database database(service.Certificate().parent_path() / "quelt.db", Database::Use::Write);
    Rows rows = database.Ask("SELECT document, scene FROM pages WHERE page = 'globe'");
    Expect(rows.Next(), "The studio has no page");
    page = *UnifiedPageDocument::Read(rows.Text(0));
    scene = static_cast<int>(rows.Number(1));
  }
  // Both targets are taken from the existing page before its roots are replaced. The page must
  // hold a block that sets a text, as its target is read as a string at the end; with several, the
  // last one counts.
  Json globe = page.Roots[0].Find("target")->literal, words;
  for (const UnifiedBlock& block : page.Roots[0].Body[0].Statements) {
    if (block.Type == "action_set_text_value") words = block.Find("target")->literal;
  }
  auto count = [](const char* key) { return Block("variables_change_variable", {{"variable", key}, {"amount", 1}}); };
  page.Variables = {{"setups", "int", "0"}, {"count", "int", "0"}};
  // "setups" grows once per start and "count" once per round, which tells a script that was
  // carried on from one that began again. After four rounds of 90 degrees the globe has gone full
  // circle and the wall reads "Set up 1 time, counted 4"; a second start would show as 2.
  page.Roots = {AtStart(
      {count("setups"), Block("control_forever", {},
                              {{Block("motion_rotate_by", {{"target", globe}, {"ry", 90}, {"dur", 1}}), count("count"),
                                Block("action_set_text_value",
                                      {{"target", words}, {"value", "Set up {setups} time, counted {count}"}})}})})};
  // The changed page must not carry the version of the one it replaces.
  page.Version += 1;
  PlainWorld::KeepPage(service, scene, page);
  return words.get<std::string>();
}

}  // namespace

// Somebody clicks the globe of the studio: it turns, and the words on the wall count.
PICTURE("scripts") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Until([] { return PageExecutionRegistry::IsRunning("globe"); })) return;
  Node* globe = ObjectSelectorRegistry::GetObject("Globe");
  // A page that runs is not enough for a click: the globe also needs its pointer listener, so the
  // click is held back until that is there.
  if (!globe || !mila.Until([&] { return globe->Get<WorldPointerListener>() != nullptr; })) return;
  StandByTheGlobe(*globe);
  QueltPointerMode::SetFreeCursor(true);
  mila.stage.Run(1);
  // Worked out after the second of running above, because the player and the camera have just been
  // moved and the same point would lie elsewhere on the screen before. It aims a little above the
  // globe's position.
  Vector3 seen = QueltViewer::Camera()->ToScreen(globe->position() + Up * 0.15f);
  mila.stage.ClickAt({seen.x, seen.y});
  for (int i = 1; i <= 6; ++i) {  // the words change once it stands still
    // Shoots before it waits, so the first picture comes right after the click and the sixth 5 x
    // 1.05 = 5.25 seconds later.
    Picture::Shoot("scripts-" + std::to_string(i) + ".png");
    std::printf("  the globe stands at %.0f degrees\n", globe->rotation().ToEuler().y);
    mila.stage.Run(1.05);
  }
  mila.GoHome();
}

// The globe turns and the words count, while whoever runs that is killed, and while the service is restarted.
PICTURE("steady") {
  ServiceProcess& service = Visitor::Service();
  std::string wordsId = KeepEndlessScript(service);
  // Jonas has answered "enter" before Mila comes at all. Once he is killed, the wait below is for
  // Mila to become master, which is the handover this picture is about.
  OtherDevice jonas(service, "jonas", "Morning in the studio");
  std::printf("  jonas is %s\n", jonas.Ask("enter").c_str());
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Until([] { return PageExecutionRegistry::IsRunning("globe"); })) return;
  Node* globe = ObjectSelectorRegistry::GetObject("Globe");
  Node* words = ObjectSelectorRegistry::GetObject(wordsId);
  if (!globe || !words) return;
  Vector3 way = words->position() - globe->position();
  // Without the height, the way from globe to words gives a level direction. If the words lie
  // along +z, the player stands 0.4 back from the globe and 1.1 to the right of it with heading 0,
  // and the camera turns to -20, so the globe doesn't hide the words.
  way.y = 0;
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(globe->position() + way.Unit() * -0.4f + Cross(Up, way.Unit()) * 1.1f);
  float heading = std::atan2(way.x, way.z) * ToDegrees;
  player.node().SetRotation(Quaternion::Euler({0, heading, 0}));
  CameraOrbit::Current()->xDeg = heading - 20;
  std::vector<Pixels> pictures;
  // Takes samples 1.5 seconds apart, printing the figures and adding a half-size picture to the
  // strip. The page's variables are looked up afresh for each sample, so no reference is held
  // while the master or the room changes.
  auto moments = [&](const char* what, int number) {
    for (int i = 0; i < number; ++i) {
      mila.stage.Run(1.5);
      const VariablesManager& variables = *PageManager::Instance->GetPage("globe")->VariablesManager;
      std::printf("  %s: the globe stands at %.0f degrees, set up %s, counted %s\n", what,
                  globe->rotation().ToEuler().y, variables.GetVariableByKey("setups")->AsText().c_str(),
                  variables.GetVariableByKey("count")->AsText().c_str());
      const Pixels now = Frames::Picture();
      pictures.push_back(now.Resized(now.width / 2, now.height / 2));
    }
  };
  moments("together", 3);
  jonas.Kill();
  // The waits after each kill and after the restart let the next samples show the state that
  // follows, not the moment of the change itself.
  mila.Until([] { return Multiplayer::Client().IsMaster(); });
  moments("jonas was killed", 3);
  service.Kill();
  mila.Until([] { return !Multiplayer::InRoom(); });
  moments("the service is gone", 1);
  service.Start();
  mila.Until([] { return Multiplayer::InRoom(); });
  moments("it is back", 2);
  // By now there are 3 + 3 + 1 + 2 = 9 pictures, in the order of the events.
  Picture::SaveStrip("steady.png", pictures, 3);
  mila.GoHome();
}
