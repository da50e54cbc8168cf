/*
 * Photographs the way in, from the start screen over terms, update notice and failed download to
 * the login forms, in four looks that pair a language with a window size. Each look gets a fresh
 * stage, and its pictures follow one another on it, so what one step hides or fills in stays so
 * for the next. The look's name ends each file name and keeps the four sets apart.
 */
#include <thread>

#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/home/start/LoginManager.h"
#include "app/home/start/StartScreen.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/SmallWeb.h"

using Quelt::UI::LocalizedText, Quelt::UI::QueltLoc;

namespace {

// Lets 0.6 seconds of the stage's time pass (30 steps of 0.02) and at least 0.3 seconds of real
// time (30 times 10 ms). Stage time alone could be over before the reading is done.
void SaveEntry(Stage& stage, const std::string& name) {
  for (int i = 0; i < 30; ++i) {  // pictures are read beside the frames
    stage.Run(0.02);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  Picture::Shoot(name + ".png");
}

}  // namespace

// From the terms of use to a new account, as nobody is signed in.
PICTURE("entry") {
  struct Look {
    const char *name, *language;
    Vector2 size;
  };
  Online::Use({"http://127.0.0.1:1"});  // where nobody answers
  for (const Look& look : {Look{"", "en", {1920, 1080}},
                           {"-fr", "fr", {1280, 720}},
                           {"-phone", "fr", {2400, 1080}},
                           {"-large", "en", {2560, 1440}}}) {
    // Kept because the setting is static and outlives the stage: without putting it back at the
    // end, "-large", which comes after "-phone", would be ordered mobile too.
    const DeviceManager::device ordered = DeviceManager::Ordered;
    // Only 2400 by 1080 passes, as 2400 > 2160; 2560 by 1440 doesn't, as 2560 < 2880.
    if (look.size.x > 2 * look.size.y) DeviceManager::Ordered = DeviceManager::MOBILE;  // the start screen decides anew
    Stage stage(StartQuelt);
    Picture::SetSize(look.size);
    QueltLoc::SetLanguage(look.language);
    Scenes::Load("StartScene");
    stage.Run(0.5);
    SaveEntry(stage, std::string("entry-start") + look.name);
    stage.Run(2.5);
    SaveEntry(stage, std::string("entry-terms") + look.name);
    stage.Find("Terms").SetActive(false);
    stage.Find("Update").Get<VersionUiManager>()->Show(
        {.isUpdates = true,
         .linkMobile = "https://example.org",
         .linkPc = "https://example.org",
         .description =
             Picture::InFrench()
                 ? "La version 3 mène plus vite dans les espaces, et les voix viennent de l’endroit où l’on se tient."
                 : "Version 3 brings shorter ways into spaces, and voices that come from where people stand."});
    SaveEntry(stage, std::string("entry-update") + look.name);
    stage.Find("Update").SetActive(false);
    LocalizedText::Say(stage.Find("Download/Title/Text").Get<Label>(), "loading.failed");
    LocalizedText::Say(stage.Find("Download/Message").Get<Label>(), "download.failedDetail");
    stage.Find("Download").SetActive(true);
    SaveEntry(stage, std::string("entry-download") + look.name);
    Scenes::Load("LoginScene");
    stage.Run(1);
    LoginManager& login = *LoginManager::Current.Get();
    login.username->SetValue("to");
    login.password->SetValue("a secret");
    login.OnClickLogin();
    SaveEntry(stage, std::string("entry-sign-in") + look.name);
    login.username->SetValue("somebody");
    login.OnClickLogin();
    // How long the failed connection takes isn't fixed, so the picture waits for the message
    // itself, compared in the look's own language.
    SmallWeb::Until(stage, [&] { return login.messages[0]->text() == QueltLoc::Get("common.offline"); });
    SaveEntry(stage, std::string("entry-offline") + look.name);
    login.SetRegisterUiActive();
    login.firstName->SetValue("Maximiliane-Alexandra");
    login.lastName->SetValue("de la Fontaine");
    login.newPassword->SetValue("secret");
    // Differs from the password above by one letter, so the form is sent with two that don't
    // match.
    login.confirmPassword->SetValue("secrets");
    login.newUsername->SetValue("max");
    login.OnClickCreateAccount();
    SaveEntry(stage, std::string("entry-sign-up") + look.name);
    login.SetForgotUiActive();
    SaveEntry(stage, std::string("entry-forgot") + look.name);
    DeviceManager::Ordered = ordered;
  }
}
