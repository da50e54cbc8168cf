#include "app/Start.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/HomeWeb.h"

using namespace Quelt::UI;

namespace {

struct Look {
  const char* name;
  Vector2 size;
  const char* language;
};

void Dress(const Look& look) {
  Screen::Set(look.size);
  Device::SetScreenSize(static_cast<int>(look.size.x), static_cast<int>(look.size.y));
  QueltLoc::SetLanguage(look.language);
}

void Save(Stage& stage, const std::string& name) {
  stage.Run(0.6);
  Frames::Picture().SavePng(Picture::Path("home-" + name + ".png"));
}

}  // namespace

PICTURE("home-spaces") {
  for (const Look& look : {Look{"", {1920, 1080}, "en"}, {"-small", {1280, 720}, "fr"}, {"-large", {2560, 1440}, "en"}, {"-phone", {2400, 1080}, "fr"}}) {
    Stage stage(StartQuelt);
    Dress(look);
    if (std::string(look.name) == "-phone" && DeviceManager::Instance.Get()) DeviceManager::Instance.Get()->myDevice = DeviceManager::MOBILE;
    HomeWeb web;
    web.Furnish(40, std::string(look.language) == "fr");
    web.Open(stage);
    web.Settle(stage);
    Save(stage, std::string("spaces") + look.name);
  }
}
