/*
 * Shoots people together in the studio: two who meet, two who take shape, a crowd of guests, and
 * one visitor with the reactions and tools on a large and a small screen. One visitor is played by
 * the real app, and the others are strollers that join through the same client or guests that the
 * app is asked for. Strollers made here move on only while they are pumped, so the waits of those
 * pictures go through a helper that pumps them in each round.
 */
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/network/Multiplayer.h"
#include "app/network/VoiceView.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/arriving/Strollers.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltMaterialize.h"
#include "app/room/InteractionsManager.h"
#include "content/motions/BodyPlans.h"
#include "engine/scene/Clock.h"
#include "engine/sound/Microphone.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/Visitor.h"

namespace {

constexpr int Moments = 6;
constexpr float Between = 0.75f, Pace = 1.6f;  // seconds from one to the next; metres a second

// Body and camera are turned separately. In the meeting Mila's body has the heading 300 while her
// view is at 278.
void StandAt(Vector3 place, float heading, float view) {
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(place);
  player.node().SetRotation(Quaternion::Euler({0, heading, 0}));
  CameraOrbit::Current()->xDeg = view;
}

// One stands in the studio, the other comes; both wave. Played once on the screen of each.
void Meet(bool comes, std::vector<Pixels>& pictures) {
  const Vector3 stands{1.9f, 0, -0.55f}, from{-2.1f, 0, 0.5f};
  constexpr float Facing = 300, Coming = 90, Met = 120;  // degrees
  Visitor visitor(comes ? "jonas" : "mila");
  Picture::SetSize({1280, 720});
  visitor.Row(visitor.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!visitor.Arrive() || !visitor.Appear()) return;
  auto other = Make<Stroller>(comes ? "mila" : "jonas", comes ? 12 : 5);
  other->avatar = Visitor::Service().address() + "/outputs/" + (comes ? "mila" : "jonas") + ".glb";
  // The stroller takes the part that the visitor does not play: where Jonas is the visitor, it
  // stands at Mila's place, otherwise it starts where Jonas comes from.
  other->pose = {.position = comes ? stands : from, .heading = comes ? Facing : Coming};
  other->Follow(Multiplayer::Client());
  comes ? StandAt(from, Coming, Coming) : StandAt(stands, Facing, 278);
  float walked = 0;
  bool walks = false;
  double before = Clock::RealTime();
  // Runs frames for the given time or until the condition holds, and moves the stroller on by the
  // real time since the last round. Without a condition it lasts the full time.
  auto pass = [&](
                  double seconds, bool (*holds)() = [] { return false; }) {
    return visitor.Until(
        [&] {
          float delta = static_cast<float>(Clock::RealTime() - std::exchange(before, Clock::RealTime()));
          // Once 2.2 metres are reached this stays false, as it is combined with itself. At 1.6
          // metres a second that takes about 1.4 seconds.
          walks = walks && walked < 2.2f;
          if (walks) walked += Pace * delta;
          if (!comes) {
            other->pose.position = from + Right * walked;
            // The turn begins at 1.7 metres and ends at 2.2: after 1.95 metres the factor is 0.5
            // and the heading 105 degrees.
            other->pose.heading = Lerp(Coming, Met, Clamp01((walked - 1.7f) * 2));
          }
          other->pose.speed = walks && !comes ? Pace : 0;
          other->Pump();
          return holds();
        },
        seconds);
  };
  // The second in the list is asked for its avatar, so the size has to be tested first.
  pass(20, [] { return PlayerNetworkSetup::Live->size() == 2 && PlayerNetworkSetup::Live.Get()[1]->avatarLoaded; });
  pass(4);

  walks = true;
  for (int i = 0; i < Moments; ++i) {
    // The picture comes before the step, so the first one shows both before anybody walks.
    pictures.push_back(Frames::Picture().Resized(640, 360));
    // Held during the first two steps, 1.5 seconds in all, and let go at the third.
    if (comes) visitor.stage.Hold(Key::W, i < 2);
    if (comes && i == 2) PlayerMovement::Instance()->node().SetRotation(Quaternion::Euler({0, Met, 0}));
    if (i == 2 || i == 3) {
      // Mila waves at the third moment and Jonas at the fourth, on both screens. With Jonas as
      // visitor, the stroller waves at i = 2 and he himself at i = 3; with Mila as visitor it is
      // the other way round.
      if (comes == (i == 2))
        other->pose.status = BodyPlans::Wave;
      else
        InteractionsManager::Mine()->PlayReaction(BodyPlans::Wave);
    }
    pass(Between);
  }
  if (comes) {  // she says something
    for (const auto& one : PlayerNetworkSetup::Live.Get()) {
      one->avatarUI->Get<HighlightVoice>()->SetEnabled(false);
      one->avatarUI->Find("Speaks")->SetActive(true);
    }
    pass(0.35);
  }
  Picture::Shoot(comes ? "meeting-jonas.png" : "meeting-mila.png");
  visitor.GoHome();
}

}  // namespace

PICTURE("meeting") {
  std::vector<Pixels> pictures;
  Meet(false, pictures);
  Meet(true, pictures);
  // A meeting that ends early adds no pictures, so the strip is saved only when both have given
  // their six.
  if (pictures.size() == 2 * Moments) Picture::SaveStrip("meeting.png", pictures, Moments / 2);
}

// Somebody takes shape, beside who plays here and far from them.
PICTURE("arriving") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  std::vector<Own<Stroller>> others;
  for (Vector3 place : {Vector3{0.2f, 0, 0.9f}, Vector3{-1.6f, 0, -0.4f}}) {
    // The list is read before the new one is added: the first is jonas with 5, the second nora
    // with 6.
    others.push_back(Make<Stroller>(others.empty() ? "jonas" : "nora", 5 + static_cast<int>(others.size())));
    others.back()->pose = {.position = place, .heading = 90};
    others.back()->Follow(Multiplayer::Client());
  }
  auto pass = [&](
                  double seconds, const std::function<bool()>& holds = [] { return false; }) {
    const auto goOn = [&] {
      for (const Own<Stroller>& other : others) other->Pump();
    };
    Meanwhile(mila, goOn, holds, seconds);
  };
  auto& live = PlayerNetworkSetup::Live.Get();
  pass(20, [&] {
    // Three are the visitor and the two strollers. Each needs a loaded avatar before the pictures
    // begin.
    return live.size() == 3 && std::ranges::all_of(live, [](const auto& one) { return one->avatarLoaded; });
  });
  // Facing 270 she looks along negative x, where one stands 1.7 metres away in that direction and
  // the other 3.5.
  StandAt({1.9f, 0, 0.3f}, 270, 270);
  pass(4);
  for (const auto& one : live) {
    // Started for the two others by hand, after the wait, so that the pictures follow it from its
    // beginning.
    if (!one->mine) QueltMaterialize::Appear(one.Get());
  }
  std::vector<Pixels> pictures;
  for (int i = 0; i < Moments; ++i) {
    pass(0.2);
    pictures.push_back(Frames::Picture().Resized(640, 360));
    // The middle one is taken about 0.6 seconds after the start, as each round first waits 0.2.
    if (i == 2) Picture::Shoot("arriving-middle.png");
  }
  Picture::SaveStrip("arriving.png", pictures, Moments / 2);
  mila.GoHome();
}

// The studio with guests in it.
PICTURE("guests") {
  Strollers::Wanted = 18;
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  // Eighteen guests and the visitor herself.
  mila.Until([] { return PlayerNetworkSetup::Live->size() == 19; });
  for (int i = 1; i <= 3; ++i) {
    mila.Until([] { return false; }, 6);
    Picture::Shoot("guests-" + std::to_string(i) + ".png");
  }
  Strollers::Wanted = 0;
  mila.GoHome();
}

// The wheel of reactions, and what a phone has to walk by.
PICTURE("reactions") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::SetSize(phone ? Vector2{1200, 540} : Vector2{1280, 720});
    if (!mila.EnterStudio()) return;
    mila.Appear();
    mila.Until([] { return false; }, 3);         // until all of her is there
    if (Quelt::UI::QueltPhoneSize::IsPhone()) {  // the rail may rest by then
      mila.stage.Click("ToolRail/Tools");
      mila.stage.Click("ToolsCard/Head/HideLeftMenu");
    }
    mila.stage.Click("ToolRail/Animations");
    mila.Until([] { return false; }, 0.3);
    mila.stage.Hover("Reactions/Clap");
    mila.Until([] { return false; }, 0.3);
    Picture::Shoot(phone ? "reactions-phone.png" : "reactions.png");
    mila.stage.Click("Reactions/Middle");
    Microphones::Play("", {}, 48000);
    mila.stage.Click("TopBar/MicUnmute");
    if (!phone) mila.stage.Click("ToolRail/Tools");
    mila.stage.Click(phone ? "UpperMenu/Home" : "ToolsCard/Scroll View/Viewport/Content/SwitchCamera");
    std::vector<float> tone(4800);
    // At 48000 samples a second the 4800 values last 0.1 seconds, and steps of 0.05 radians make a
    // tone of about 382 hertz.
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = 0.2f * std::sin(static_cast<float>(i) * 0.05f);
    Microphones::Play("", tone, 48000);
    mila.Until([] { return false; }, 0.3);
    Picture::Shoot(phone ? "leaving-phone.png" : "own-eyes.png");
    // On the phone the shot shows what the click on Home has opened, so it is cancelled before she
    // leaves.
    if (phone) mila.stage.Click("CancelButton");
    mila.GoHome();
  }
}

// The same on a phone whose owner wants larger words, and the stick beside the tools.
PICTURE("larger-phone") {
  using Quelt::UI::QueltUiScale;
  Visitor mila;
  Picture::OnDevice(true);
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  if (!mila.EnterStudio()) return;
  mila.Appear();
  mila.stage.Click("ToolRail/Animations");
  Picture::Save(mila, "larger-phone-reactions", 1);
  mila.stage.Click("Reactions/Middle");
  mila.stage.Click("ToolRail/Tools");
  Picture::Save(mila, "larger-phone-tools", 1);
  // The size is set through a static call and does not belong to the visitor, so it is put back by
  // hand.
  QueltUiScale::Set(QueltUiScale::Size::Normal);
  mila.GoHome();
}
