#include "tests/support/app/Talks.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/StandBefore.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Creator;
using Phase = DialogueRun::Phase;

namespace {

bool Until(Visitor& visitor, Phase phase) {
  return visitor.Until(
      [&] {
        DialogueRun* run = QueltDialogues::Current();
        return run && run->State() == phase;
      },
      40);
}

Own<DialogueRun> TalkWith(Visitor& visitor, const QueltCharacter& with) {
  const auto read = QueltDialogues::Resolve(with.Def()->behaviour.dialogue);
  visitor.Until([&] { return read.Done(); });
  return read.Result() ? QueltDialogues::Start(read.Result(), QueltDialogues::CastFor(*read.Result(), &with)) : nullptr;
}

// Into the lesson, with a role.
bool Come(Visitor& mila, bool phone) {
  Picture::OnDevice(mila.stage, phone);
  if (!phone) Screen::Set({1280, 720});
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear() || !mila.Until([] {
        const QueltCharacter* ada = QueltCharacter::Get("Ada");
        return ada && ada->Body();
      }))
    return false;
  mila.Until([] { return QueltRolePicker::IsOpen(); }, 10);
  QueltPlayers::Take("r.owl", std::nullopt);
  mila.Until([] { return QueltBriefingCard::IsOpen(); }, 10);
  mila.stage.Find("players.briefing.start").Get<Button>()->Press();
  mila.Run(1);
  return true;
}

}  // namespace

// Ada asks how many planets hang up there; then Hugo lies to everybody.
PICTURE("talks") {
  Visitor mila("jonas");  // whose lesson it is
  if (!Come(mila, false)) return;
  const QueltCharacter& ada = *QueltCharacter::Get("Ada");
  StandBefore(mila, ada, 2);
  mila.Until([] { return QueltInteractable::Focused() != nullptr; }, 20);
  Picture::Save(mila, "talks-prompt", 0.5);
  if (!TalkWith(mila, ada)) return;
  mila.Run(1.5);
  Picture::Save(mila, "talks-bubble", 0.5);
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-replies", 0.5);
  StandBefore(mila, ada, 6);
  Picture::Save(mila, "talks-pause", 0.5);
  StandBefore(mila, ada, 2);
  Until(mila, Phase::Choosing);
  CameraOrbit::Current()->xDeg += 150;
  mila.Run(1.5);
  Picture::Save(mila, "talks-subtitle", 0.5);
  QueltDialogues::Current()->Stop();

  const QueltCharacter* hugo = QueltCharacter::Get("Hugo");
  const auto read = QueltDialogues::Resolve(hugo->Def()->behaviour.dialogue);
  mila.Until([&] { return read.Done(); });
  if (!read.Result()) return;
  StandBefore(mila, *hugo, 2.2f);
  SharedRuns::Start({.dialogue = read.Result(),
                     .cast = QueltDialogues::CastFor(*read.Result(), hugo),
                     .mode = DialogueModes::Agree,
                     .people = {SharedRun::Me()}});
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-vote", 0.5);
  QueltDialogues::Current()->Stop();
  DialogueStart::Open();
  Picture::Save(mila, "talks-start", 0.5);
}

PICTURE("talks-phone") {
  Visitor mila;
  if (!Come(mila, true)) return;
  StandBefore(mila, *QueltCharacter::Get("Ada"), 2);
  TalkWith(mila, *QueltCharacter::Get("Ada"));
  Until(mila, Phase::Choosing);
  Picture::Save(mila, "talks-phone", 0.5);
}

// The words before the eyes, the replies within reach.
PICTURE("talks-headset") {
  Wearer mila;
  Screen::Set({1280, 720});
  mila.headset.ShowEyes(900, 900);
  mila.Run(1);
  mila.stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  if (!mila.EnterStudio() || !mila.Appear()) return;
  mila.Rig().TeleportTo({1.9f, 0, -0.55f}, 278);
  mila.Run(1);
  Talk talk("moon");
  talk.Line("ask", "The full moon rose just as the sun went down.", "say")
      .Choice("say", {{"no", "Impossible."}, {"yes", "Of course: it stands opposite the sun."}});
  QueltDialogues::Start(talk.Done(), {});
  Until(mila, Phase::Choosing);
  mila.Run(1);
  std::vector<Pixels> both;
  for (int eye = 0; eye < 2; ++eye) both.push_back(Device::Read(*mila.headset.picture(eye)));
  Picture::SaveStrip("talks-headset.png", both, 2);
}
