/*
 * Photographs films as people in the room see them: the opening after a click on its sign, two
 * moments of it in a headset, and a strip for each film of the lesson. Nobody sits through a film:
 * GoTo() tells the room that it began some seconds ago, and the picture is taken at that moment.
 * The click is tried once, before the first jump, to show that the sign starts the film.
 */
#include <cstdio>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;

namespace {

// True only if the room also holds a film called "Opening", which the pictures after it rely on.
bool EnterFilmClub(Visitor& jonas) {
  Picture::SetSize({1280, 720});
  jonas.Row(jonas.FindScene("The film of the month")).startOnlineDirectly();
  if (!jonas.Arrive() || !jonas.Appear()) return false;
  jonas.Run(3);  // until those who stand there have their bodies
  return QueltCutscene::Get("Opening");
}

// Finds the sign by how its words begin, in English or French; objects without words are passed
// over. If there is none, nothing is clicked, and the caller notices as no film starts.
void ClickTonight(Visitor& jonas) {
  const auto sign = std::ranges::find_if(RuntimeMadeObject::All.Get(), [](const auto* one) {
    const auto* words = dynamic_cast<const TPTexte*>(one->objectData.get());
    return words &&
           (words->Text.value_or("").starts_with("Tonight") || words->Text.value_or("").starts_with("Ce soir"));
  });
  if (sign == RuntimeMadeObject::All->end()) return;
  Node& node = (*sign)->node();
  // A click before the page runs and the sign listens would reach nobody. After 15 seconds it is
  // tried all the same, and the line printed below tells what was lacking.
  jonas.Until([&] { return PageExecutionRegistry::IsRunning("opening") && node.Get<WorldPointerListener>(); }, 15);
  QueltPointerMode::SetFreeCursor(true);
  // The sign stands in the room, but the click needs a pixel, so its place is projected through
  // the camera.
  const Vector3 pixel = Camera::Main()->ToScreen(node.position());
  std::printf("  the page runs: %d, the sign hears clicks: %d, it is seen at %.0f %.0f\n",
              PageExecutionRegistry::IsRunning("opening"), node.Get<WorldPointerListener>() != nullptr, pixel.x,
              pixel.y);
  jonas.stage.ClickAt({pixel.x, pixel.y});
}

// The film as it is after so many seconds. It goes by the room's clock, and may be over before its first picture is
// drawn: each moment is shown as to somebody who comes that late.
bool GoTo(Visitor& who, const std::string& name, float seconds) {
  constexpr float Slides = 0.5f;  // seconds until its bars are there
  CutscenePlayer::StopForEveryone();
  // Without this wait, the film of the moment before, which has the same id, could pass for the
  // new one in the wait below.
  if (!who.Until([] { return CutscenePlayer::Watching().empty(); }, 10)) return false;
  const CutscenePlayer::RoomFilm film{.id = QueltCutscene::Get(name)->Id(),
                                      .t0 = QueltPresent::Now() - static_cast<int64_t>((seconds - Slides) * 1000)};
  QueltCreatorNet::SetRoomInfo(CutscenePlayer::RoomKey, Record::Write(film));
  if (!who.Until([&] { return CutscenePlayer::Watching() == film.id; }, 10)) return false;
  who.Run(Slides);
  return true;
}

}  // namespace

// What everybody sees after a click on the sign.
PICTURE("films-opening") {
  Picture::SetSize({1280, 720});
  Visitor jonas("jonas");
  if (!EnterFilmClub(jonas)) return Picture::Save(jonas.stage, "films-stuck");
  Picture::Save(jonas.stage, "films-before");
  ClickTonight(jonas);
  if (!jonas.Until([] { return !CutscenePlayer::Watching().empty(); }, 10))
    return Picture::Save(jonas.stage, "films-no-click");
  for (const float moment : {0.7f, 3.0f, 6.5f, 9.5f, 12.0f, 16.5f}) {
    if (!GoTo(jonas, "Opening", moment)) break;
    // The fraction is cut off, which gives 0, 3, 6, 9, 12 and 16. Two moments within one second
    // would write to the same file.
    Picture::Shoot("films-opening-" + std::to_string(static_cast<int>(moment)) + ".png");
  }
  // The last moment is in the midst of the film, so the room is seen again only once it has ended.
  jonas.Until([] { return CutscenePlayer::Watching().empty(); }, 30);
  Picture::Save(jonas.stage, "films-after");
}

PICTURE("films-headset") {
  Wearer jonas("jonas");
  if (!EnterFilmClub(jonas)) return;
  for (const float moment : {3.0f, 9.5f}) {
    if (!GoTo(jonas, "Opening", moment)) return;
    jonas.headset.ShowEyes(900, 900);
    for (int i = 0; i < 3; ++i) jonas.stage.Frame();
    const Pixels eye = Device::Read(*jonas.headset.picture(0));
    jonas.headset.ShowEyes(0, 0);
    eye.SavePng(Picture::Path("films-headset-" + std::to_string(static_cast<int>(moment)) + ".png"));
  }
}

// The films of the lesson, two moments of each shot.
PICTURE("films-lesson") {
  Picture::SetSize({1280, 720});
  Visitor jonas("jonas");
  jonas.Row(jonas.FindScene("The eight planets")).startOnlineDirectly();
  if (!jonas.Arrive() || !jonas.Appear()) return;
  QueltPlayers::ChooseForMe();
  jonas.Run(3);
  for (const QueltCutscene* film : QueltCutscene::Present()) {
    const std::string name = film->Name();
    std::vector<Pixels> strip;
    for (const ShotClip& shot : film->block().shots) {
      // Two seconds into the shot: one that starts at 6 is seen at 8. If a jump fails, this film's
      // strip isn't saved, but those before it are.
      if (!GoTo(jonas, film->Id(), shot.at + 2)) return;
      strip.push_back(Frames::Picture());
    }
    // As many columns as shots, so all stand in one row.
    Picture::SaveStrip("films-lesson-" + name + ".png", strip, static_cast<int>(strip.size()));
  }
}
