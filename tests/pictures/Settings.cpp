#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/sound/Microphone.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/HomeWeb.h"

using namespace Quelt::UI;

// What people set for themselves: on a desktop in English, with larger words in French, and on a phone.
PICTURE("settings") {
  for (std::string_view where : {"desktop", "larger", "phone"}) {
    const bool phone = where == "phone";
    Stage stage(StartQuelt);
    Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
    HomeWeb web;
    QueltLoc::SetLanguage(where == "desktop" ? "en" : "fr");
    if (where == "larger") QueltUiScale::Set(QueltUiScale::Size::Larger);
    if (!phone) Microphones::Play("Built-in microphone of the laptop, left channel", std::vector<float>(480), 48000);
    web.Furnish(9, Picture::InFrench());  // the caller may want another one
    web.Open(stage);
    stage.Run(0.5);
    stage.Click("TopBar/Settings");
    web.Settle(stage);
    HomeWeb::Until(stage, [] { return false; }, 1);
    Picture::Save(stage, "settings-" + std::string(where));
  }
}
