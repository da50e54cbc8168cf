#include "app/activity/animations/AnimationSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// A creator shows a thing how to move.
PICTURE("animations") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  mila.Run(1);
  const auto save = [&](const std::string& name) {
    mila.Run(0.8);
    Picture::Shoot("animations-" + name + ".png");
  };
  auto* globe = std::ranges::find_if(*RuntimeMadeObject::All, [](auto* one) { return one->myName == "Globe"; })[0];
  auto& target = *globe->node().Get<QueltEditTarget>();
  QueltEditPresenter::Ensure().Session().Select(&target, Clock::RealTime());
  mila.Run(1);
  QueltInspectorTabs::Open("look");
  mila.Run(0.6);
  mila.stage.Click("Animate");
  mila.Until([&] { return globe->node().Get<AnimationSystem>(); }, 5);
  mila.Run(1);
  mila.stage.Click("animations.add");
  mila.Run(0.5);
  mila.stage.Click("animations.steps.add");
  mila.Run(0.5);
  auto pose = target.Pose();
  pose.Position.y += 0.6f;
  target.MoveTo(pose);
  mila.Run(0.3);
  mila.stage.Click("animations.steps.add");
  save("steps");
  mila.stage.Click("animations.play");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  save("playing-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  mila.stage.Click("Back");
  save("list");
}
