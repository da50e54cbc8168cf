#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/animation/Animator.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "engine/sound/SoundSource.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/StandBefore.h"

using namespace Quelt::Creator;

namespace {

void Show(const char* name) { Picture::Shoot(std::string("characters-") + name + ".png"); }

// Whatever else is in the room.
Pixels From(Vector3 place, Vector3 at, float field) {
  const Own<RenderTarget> target = Make<RenderTarget>(420, 420, TargetOptions{});
  Node& node = Scenes::Active().Add("Eye");
  node.SetPosition(place);
  node.SetRotation(Quaternion::Looking(at - place));
  Camera& eye = node.Add<Camera>([&](Camera& made) {
    made.fieldOfView = field;
    made.near = 0.05f;
    made.SetTarget(target);
    made.SetEnabled(false);
  });
  eye.Render();
  Pixels picture = Device::Read(*target);
  DestroyNow(node);
  return picture;
}

Pixels Portrait(const QueltCharacter& character) {
  const Vector3 face = character.Body()->Below<Animator>()->Bone(HumanBone::Head)->position() + Up * 0.08f;
  // Whoever talks turns to the player.
  const Vector3 there = PlayerMovement::Instance()->node().position();
  const Vector3 ahead = Vector3{there.x - face.x, 0, there.z - face.z}.Unit();
  return From(face + ahead * 0.85f + Cross(Up, ahead) * 0.12f + Up * 0.02f, face, 26);
}

}  // namespace

// Those of the first lesson: one stands, one strolls, one sits.
PICTURE("characters") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!PlanetsLesson{mila}.Enter()) return;
  QueltPointerMode::SetFreeCursor(true);
  for (const char* name : {"Ada", "Hugo", "Vera"}) {
    const auto there = [&] {
      const QueltCharacter* one = QueltCharacter::Get(name);
      return one && one->Body();
    };
    if (!mila.Until(there, 20)) {
      std::printf("  %s isn't there\n", name);
      continue;
    }
    const bool onGallery = QueltCharacter::Get(name)->node().position().y > 1;
    StandBefore(mila, *QueltCharacter::Get(name), onGallery ? 0.7f : 2.6f);
    mila.stage.Run(1.5);
    Show(name);
  }
  // A word, while she says it.
  QueltCharacter& ada = *QueltCharacter::Get("Ada");
  StandBefore(mila, ada, 1.6f);
  mila.Until([&] { return Clock::Time() > ada.SpeakingUntil + 1; }, 20);
  std::vector<Pixels> moments{Portrait(ada)};
  ada.Say("p.ada.ring");
  mila.Until([&] { return ada.Body()->Below<SoundSource>() && ada.Body()->Below<SoundSource>()->playing(); }, 5);
  for (int i = 0; i < 7; ++i) {
    mila.stage.Run(0.13);
    moments.push_back(Portrait(ada));
  }
  Picture::SaveStrip("characters-word.png", moments, 4);
  Show("bubble");
  mila.GoHome();
}

// A trainer places one from their library, and says what it does here.
PICTURE("characters-making") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  Picture::Edit(mila);
  mila.stage.Run(1);
  QueltEditRail::OpenTool("characters");
  mila.Until([] { return !std::ranges::empty(QueltCharacters::Library().Mine()); }, 10);
  mila.Run(6);  // until their faces are drawn
  Show("panel");
  mila.stage.Click("characters.panel.place");
  mila.Until([] { return !QueltCharacter::Present().empty() && QueltCharacter::Present()[0]->Body(); }, 20);
  mila.stage.MoveMouse(Screen::Size() / 2);  // she turns to them
  mila.stage.Run(7);
  Picture::TurnToThing(mila);
  Show("tab");
  mila.GoHome();
}

// Hugo on his way along the terrace, from the side.
PICTURE("characters-walk") {
  Visitor mila;
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  const auto walks = [] {
    const QueltCharacter* hugo = QueltCharacter::Get("Hugo");
    return hugo && hugo->IsWalking();
  };
  if (!mila.Until(walks, 60)) return;
  const QueltCharacter& hugo = *QueltCharacter::Get("Hugo");
  mila.Run(0.6);
  std::vector<Pixels> moments;
  for (int i = 0; i < 8; ++i) {
    const Vector3 middle = hugo.node().position() + Up * 0.9f;
    moments.push_back(From(middle + hugo.node().rotation() * Vector3{-2.2f, 0.3f, 0.5f}, middle, 42));
    mila.Run(0.11);
  }
  Picture::SaveStrip("characters-walk.png", moments, 4);
  mila.GoHome();
}
