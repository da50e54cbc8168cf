#include "app/activity/cards/QueltInfo.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

// The card of the globe, with somebody before it.
QueltInfo* Approach(Visitor& visitor) {
  Picture::SetSize({1920, 1080});
  visitor.Row(visitor.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!visitor.Arrive() || !visitor.Appear() || QueltInfo::Present().empty()) return nullptr;
  QueltInfo* card = QueltInfo::Present().front();
  const Vector3 there = card->node().position();
  PlayerMovement::Instance()->changeMyPosition({there.x - 0.9f, 0, there.z + 1.3f});
  PlayerMovement::Instance()->node().SetRotation(Quaternion::Euler({0, 150, 0}));
  CameraOrbit::Current()->xDeg = 185;  // past them
  visitor.Run(2);
  return card;
}

void SaveCard(const std::string& name) { Picture::Shoot(name + ".png"); }

}  // namespace

// The globe of the studio explains itself: its maker writes the card, a guest reads it in French.
PICTURE("cards") {
  {
    Visitor mila;
    QueltInfo* card = Approach(mila);
    if (!card) return;
    Picture::Edit(mila);
    auto& session = QueltEditPresenter::Ensure().Session();
    session.Select(card->node().Get<QueltEditTarget>(), Clock::RealTime());
    session.Focus();
    mila.Run(1);
    SaveCard("cards-selected");
    Picture::Press(mila, "Chip_info");
    mila.Run(1);
    SaveCard("cards-writing");
    mila.stage.Click("Lang_fr");
    mila.Run(1);
    SaveCard("cards-writing-french");
    Picture::Press(mila, "Chip_roles");
    mila.Run(1);
    SaveCard("cards-roles");
    mila.GoHome();
  }
  Visitor jonas("jonas");
  QueltLoc::SetLanguage("fr");
  if (!Approach(jonas)) return;
  SaveCard("cards-near");
  jonas.stage.Press(Key::E);
  jonas.Run(1.5);
  SaveCard("cards-reading");
}
