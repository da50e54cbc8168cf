/*
 * Photographs talks with characters in their stages: a line in a bubble, replies, a vote, the
 * offer to talk, and the same on a phone and in a headset. The helpers bring a visitor into the
 * planets lesson and wait for a phase of the current dialogue run, since lines and replies come
 * only as time passes. A run is stopped before the next one is started.
 */
#include "tests/support/app/Talks.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/pointing/QueltInteractable.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/StandBefore.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;
using Phase = DialogueRun::Phase;

namespace {

bool Until(Visitor& visitor, Phase phase) {
  return visitor.Until(
      [&] {
        // Asked anew at each check, because there may be no run yet or another one by then. After
        // 40 the wait gives up and returns false.
        DialogueRun* run = QueltDialogues::Current();
        return run && run->State() == phase;
      },
      40);
}

// Into the lesson, until Ada asks how many planets hang up there.
bool HearAda(Visitor& visitor, bool phone) {
  Picture::OnDevice(phone);
  if (!phone) Picture::SetSize({1280, 720});
  PlanetsLesson lesson{visitor};
  // The order counts: enter, go to the place, then wait for the line. The first step that fails
  // ends the chain, and the caller draws nothing.
  return lesson.Enter() && lesson.GoTo(1) && Until(visitor, Phase::Line);
}

}  // namespace

// Ada's question, also in a bubble over her; then a group agrees on the answer, and Hugo offers to talk.
PICTURE("talks") {
  Visitor mila("jonas");  // whose lesson it is
  if (!HearAda(mila, false)) return;
  const QueltCharacter& ada = *QueltCharacter::Get("Ada");
  // Kept before Stop, because Current() can no longer be asked for it afterwards; the vote below
  // starts the same dialogue again.
  const QueltDialogues::Dialogue asked = QueltDialogues::Current()->Def;
  QueltDialogues::Current()->Stop();
  // A copy, so that clearing the settings for the bubbles leaves the lesson's own dialogue as it
  // is.
  auto inBubbles = std::make_shared<DialogueDef>(*asked);
  inBubbles->settings = {};
  const DialogueCast cast = QueltDialogues::CastFor(*asked, &ada);
  StandBefore(mila, ada, 2);
  QueltDialogues::Start(inBubbles, cast);
  mila.Run(1.5);
  Picture::Save(mila, "talks-bubble", 0.5);
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-replies", 0.5);
  // Steps back from 2 to 6 for the picture of the pause, then returns and waits for the replies
  // again.
  StandBefore(mila, ada, 6);
  Picture::Save(mila, "talks-pause", 0.5);
  StandBefore(mila, ada, 2);
  Until(mila, Phase::Choosing);
  mila.Run(3);  // until the view has come to her
  CameraOrbit::Current()->xDeg += 150;
  mila.Run(7);  // who has looked around sees her again, with her words below
  Picture::Save(mila, "talks-subtitle", 0.5);
  QueltDialogues::Current()->Stop();

  StandBefore(mila, ada, 2.2f);
  // The group has one member, so the vote can be shown without a second visitor.
  SharedRuns::Start({.dialogue = asked, .cast = cast, .mode = DialogueModes::Agree, .people = {SharedRun::Me()}});
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-vote", 0.5);
  QueltDialogues::Current()->Stop();
  // Opened only after the run has been stopped; Escape closes it again before the way leads on to
  // Hugo.
  DialogueStart::Open();
  Picture::Save(mila, "talks-start", 0.5);
  mila.stage.Press(Key::Escape);

  if (!PlanetsLesson{mila}.GoTo(4)) return;
  StandBefore(mila, *QueltCharacter::Get("Hugo"), 2);
  mila.Until([] { return QueltInteractable::Focused() != nullptr; }, 20);
  Picture::Save(mila, "talks-prompt", 0.5);
  mila.GoHome();
}

PICTURE("talks-phone") {
  Visitor mila;
  if (!HearAda(mila, true)) return;
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-phone", 0.5);
  mila.GoHome();
}

// The words before the eyes, the replies within reach.
PICTURE("talks-headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  mila.headset.ShowEyes(900, 900);
  mila.Run(1);
  // The device is declared a headset before the studio is entered, so that what is built there
  // finds it so.
  mila.stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  if (!mila.EnterStudio() || !mila.Appear()) return;
  mila.Rig().TeleportTo({1.9f, 0, -0.55f}, 278);
  mila.Run(1);
  Talk talk("moon");
  const bool french = Picture::InFrench();
  talk.Line("ask",
            french ? "La pleine lune s’est levée juste au coucher du soleil."
                   : "The full moon rose just as the sun went down.",
            "say")
      .Choice("say", {{"no", "Impossible."},
                      {"yes", french ? "Bien sûr : elle est à l’opposé du soleil."
                                     : "Of course: it stands opposite the sun."}});
  QueltDialogues::Start(talk.Done(), {});
  Until(mila, Phase::Choosing);
  mila.Run(1);
  std::vector<Pixels> both;
  // Eye 0 is read first and so comes first in the strip.
  for (int eye = 0; eye < 2; ++eye) both.push_back(Device::Read(*mila.headset.picture(eye)));
  Picture::SaveStrip("talks-headset.png", both, 2);
}
