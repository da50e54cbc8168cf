// Somebody is shown around on the island: what they see at each place.
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/render/Quality.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Tutorial;

namespace {

using Shoot = std::function<void(const std::string& line)>;

// Follows the tour line by line: turn to the step's beacon, shoot, go there, and skip on if the
// line is still the same. It ends at the last line, when the tour stops, or when a line does not
// change in time.
void Enter(Visitor& mila, const Shoot& shoot) {
  QueltWorldTourEntry::Enter();
  const auto line = [] { return *QueltWorldTour::CurrentLine; };
  if (!mila.Arrive() || !mila.Appear() || !mila.Until([&] { return !line().empty(); })) {
    std::printf("Not on the island\n");
    return;
  }
  const Own<TourLearner> learner = Make<TourLearner>();
  const std::vector<TourStep> steps = QueltWorldTour::Steps(*learner);
  // Null without a headset; this decides below whether the rig or the player is moved.
  QueltXRRig* rig = QueltXRRig::Current.Get();
  while (mila.In("GeneralScene") && QueltWorldTour::IsRunning()) {
    const std::string now = line();
    // A line that belongs to no step, or whose beacon has no anchor, gives no place; it is then
    // shot from where the visitor stands.
    const auto shown = std::ranges::find(steps, now, &TourStep::line);
    const auto place = shown != steps.end() ? TourIsland::Anchor(shown->beacon) : std::nullopt;
    // From the place before, looking at the light.
    if (place) {
      const Vector3 feet = rig ? rig->Feet() : PlayerMovement::Instance()->node().position(),
                    way = place->position - feet;
      // The angle from the z axis towards x, in degrees: a way of (1, 0, 1) gives 45.
      const float heading = std::atan2(way.x, way.z) / ToRadians;
      if (CameraOrbit* view = CameraOrbit::Current()) view->xDeg = heading;
      if (rig)
        rig->TeleportTo(feet, heading);
      else
        PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking({way.x, 0, way.z}));
    }
    mila.Run(1.5);
    shoot(now);
    if (now == "tut_all_finish") return;
    if (place) {
      const Vector3 next = place->position + shown->beaconOffset + Vector3{0.4f, 0.1f, 0.9f};
      if (rig)
        rig->TeleportTo(next, 0);
      else
        PlayerMovement::Instance()->changeMyPosition(next);
    }
    // Arriving may already have moved the tour on; skipping then would pass over a line without a
    // picture.
    if (line() == now) Scenes::Find("QueltWorldTour")->Get<QueltWorldTour>()->OnSkipStep();
    if (!mila.Until([&] { return line() != now; }, 10)) return;
  }
}

void ShowAround(const char* language, bool phone) {
  Visitor mila;
  Quelt::UI::QueltLoc::SetLanguage(language);
  Picture::SetSize(phone ? Vector2{1200, 540} : Vector2{1280, 720});
  Picture::OnDevice(phone);
  // The phone's pictures carry "phone" in place of the language, so they do not overwrite those of
  // the desktop.
  const std::string name = phone ? "phone" : language;
  Enter(mila, [&](const std::string& line) { Picture::Shoot("tour-" + name + "-" + line + ".png"); });
}

}  // namespace

PICTURE("tour.en") { ShowAround("en", false); }
PICTURE("tour.fr") { ShowAround("fr", false); }
PICTURE("tour.phone") { ShowAround("fr", true); }

PICTURE("tour.headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  Enter(mila, [&](const std::string& line) {
    mila.headset.ShowEyes(900, 900);
    // The eyes are switched on only for the picture; these frames draw them before eye 0 is read.
    for (int i = 0; i < 3; ++i) mila.stage.Frame();
    Device::Read(*mila.headset.picture(0)).SavePng(Picture::Path("tour-headset-" + line + ".png"));
    mila.headset.ShowEyes(0, 0);
  });
}
