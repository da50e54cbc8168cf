// The card of the tours over the home screen, in all its forms.
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltHomeTour.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/settings/QueltSettingsPanel.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Tutorial;
using Quelt::UI::QueltSettingsPanel;

namespace {

// The name only goes into the file names: the phone run gives coach-phone-welcome, though its
// language is French.
void ShowAll(const std::string& name, const char* language, bool phone) {
  Visitor mila;
  Picture::SetSize(phone ? Vector2{1200, 540} : Vector2{1280, 720});
  Picture::OnDevice(phone);
  // Set before the first card, because the choices on that card are marked from the current
  // language.
  Quelt::UI::QueltLoc::SetLanguage(language);
  mila.Run(2);
  QueltCoach& coach = QueltCoach::Instance();
  // The card gets 1.2 seconds to settle before it is saved.
  const auto save = [&](const std::string& line) {
    mila.Run(1.2);
    Picture::Save(mila.stage, "coach-" + name + "-" + line);
  };
  coach.Show({.lineId = "tut_home_01_welcome",
              .icon = "waving_hand",
              .choices = {{"en", "English", Quelt::UI::QueltLoc::Language() == "en", {}},
                          {"fr", "Français", Picture::InFrench(), {}}},
              .step = 1,
              .total = 16},
             {}, true, true);
  save("welcome");
  // The welcome card was number 1, so the first step of the tour shows 2 of 16. The number goes up
  // before the target is looked for, so a step that is passed over still counts and the later ones
  // keep their places.
  int number = 1;
  for (const auto& step : QueltHomeTour::Steps()) {
    ++number;
    // Opened before the target is asked for, with half a second in between for the panel to
    // appear.
    if (step.line == "tut_home_14_tours") QueltSettingsPanel::Open();
    mila.Run(0.5);
    Box* target = step.target ? step.target() : nullptr;
    // A step without a target on this screen gets no picture.
    if (!target) continue;
    // A step without a done condition is only read, and gets a Next button. One that has it waits
    // for the learner to act: it has no Next, but offers to skip the step.
    const bool reads = !step.done;
    coach.Show({.lineId = step.line,
                .icon = step.icon,
                .primaryKey = reads ? "common.next" : "",
                .showSkipStep = !reads,
                .step = number,
                .total = 16},
               {target}, step.dim, !reads, step.dim ? CoachPlacement::Auto : CoachPlacement::Side);
    save(step.line);
    QueltSettingsPanel::Close();
  }
  using Quelt::UI::QueltLoc;
  if (!phone) {  // which has none
    // 3 of 40 is written in by hand and does not come from the home tour; the card points at no
    // target and sits at the top.
    coach.Show({.lineId = "tut_home_13_settings",
                .icon = "directions_walk",
                .keys = {KeyCap::Key("W"), KeyCap::Key("A"), KeyCap::Key("S"), KeyCap::Key("D"),
                         KeyCap::Both("mouse", QueltLoc::Get("tutorial.ui.click")),
                         KeyCap::Key(QueltLoc::Get("tutorial.ui.space"), true),
                         KeyCap::Key(QueltLoc::Get("tutorial.ui.shift"), true)},
                .showSkipStep = true,
                .step = 3,
                .total = 40},
               {}, false, false, CoachPlacement::Top);
    save("keys");
  }
  coach.Show({.lineId = "tut_home_16_done",
              .icon = "celebration",
              .primaryKey = "tutorial.ui.start3d",
              .primaryIcon = "view_in_ar",
              .secondaryKey = "tutorial.ui.later",
              .showSkip = false,
              .stackButtons = true,
              .step = 16,
              .total = 16},
             {}, true, true);
  save("done");
}

}  // namespace

PICTURE("coach.en") { ShowAll("en", "en", false); }
PICTURE("coach.fr") { ShowAll("fr", "fr", false); }
PICTURE("coach.phone") { ShowAll("phone", "fr", true); }
