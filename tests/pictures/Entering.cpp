#include "app/Start.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/entry/entering/QueltLoadingHome.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Workers.h"
#include "engine/interface/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

void Look(Vector2 size) {
  Screen::Set(size);
  Device::SetScreenSize(static_cast<int>(size.x), static_cast<int>(size.y));
}

void Save(Stage& stage, const std::string& name) {
  for (int i = 0; i < 40; ++i) Workers::Finish(), stage.Frame();
  Frames::Picture().SavePng(Picture::Path("entering-" + name + ".png"));
}

}  // namespace

PICTURE("entering-cover") {
  struct Screenful {
    const char* name;
    Vector2 size;
    const char* language;
  };
  for (auto [name, size, language] : {Screenful{"", {1280, 720}, "en"}, {"-large", {2560, 1440}, "en"}, {"-phone", {2400, 1080}, "fr"}}) {
    Stage stage(StartQuelt);
    Look(size);
    QueltLoc::SetLanguage(language);
    QueltLoadingHome::Reachable = true;
    QueltLoadingCover::Show("loading.connecting");
    Save(stage, std::string("joining") + name);
    QueltLoadingCover::Say("loading.downloading");
    QueltLoadingCover::Downloading(0.62f);
    Save(stage, std::string("downloading") + name);
  }
}

// Open ground, and the furnished studio.
PICTURE("entering-world") {
  Stage stage(StartQuelt, "GeneralScene");
  Look({1280, 720});
  Save(stage, "open");
}

// From the click on a scene to its room.
PICTURE("entering-way") {
  Visitor mila;
  Look({1280, 720});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (mila.Arrive()) Save(mila.stage, "studio");
}
