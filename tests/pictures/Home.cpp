/*
 * Photographs the home screen in its different states: lists, details, messages, failures and
 * menus. A block makes a Home for one look, which sets size and language and furnishes the web;
 * Open then shows the screen and waits for the list, and Save lets things settle and writes the
 * file. What the web should answer differently has to be changed before the step that asks for it.
 * A Home lives for one picture, so its stage is gone before the next one starts.
 */
#include "app/Start.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/QueltProfileMenu.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/HomeWeb.h"

using namespace Quelt::UI;

namespace {

// The name is an ending for the file, empty for the plain desktop look.
struct HomeLook {
  const char* name;
  Vector2 size;
  const char* language;
};
// Blocks below pick looks by index, so a row put in between would change which look 1 (small) and
// 3 (phone) stand for.
constexpr HomeLook HomeLooks[] = {{"", {1920, 1080}, "en"},
                                  {"-small", {1280, 720}, "fr"},
                                  {"-large", {2560, 1440}, "en"},
                                  {"-phone", {2400, 1080}, "fr"}};

// A home screen on its stage.
struct Home {
  // Declared before web, so the program on the stage is started first and taken down last.
  Stage stage{StartQuelt};
  HomeWeb web;
  std::string name;

  // "details" with the phone look gives the name "details-phone" and the file
  // home-details-phone.png. The language is set before InFrench is asked for the web's contents.
  Home(std::string what, const HomeLook& look, int spaces) : name(what + look.name) {
    Picture::SetSize(look.size);
    QueltLoc::SetLanguage(look.language);
    web.Furnish(spaces, Picture::InFrench());  // the caller may want another one
  }
  TPSLoader& Open() {
    web.Open(stage);
    // The instance is tested before its Loading, since it does not exist until the screen is
    // built. The reference returned below relies on this wait.
    HomeWeb::Until(stage, [] { return TPSLoader::Instance.Get() && !TPSLoader::Instance->Loading(); });
    return *TPSLoader::Instance.Get();
  }
  void Save() {
    web.Settle(stage);
    stage.Run(1);
    Picture::Shoot("home-" + name + ".png");
  }
};

}  // namespace

PICTURE("home-spaces") {
  for (const HomeLook& look : HomeLooks) {
    Home home("spaces", look, 40);
    home.Open();
    home.Save();
  }
}

PICTURE("home-details") {
  for (const HomeLook& look : {HomeLooks[0], HomeLooks[3]}) {
    Home home("details", look, 40);
    TPSLoader& list = home.Open();
    home.stage.Run(0.3);
    home.stage.Click(*list.tpSpawnContent->children()[1]);
    home.Save();
  }
}

// A small window, and words as large as they get.
PICTURE("home-tight") {
  Home home("tight", HomeLooks[1], 9);
  // Set once the stage exists but before Open, so the list comes up with the large words already.
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  TPSLoader& list = home.Open();
  home.stage.Run(0.3);
  home.stage.Click(*list.tpSpawnContent->children()[1]);
  home.Save();
}

PICTURE("home-scenes") {
  for (const HomeLook& look : HomeLooks) {
    Home home("scenes", look, 14);
    TPSLoader& list = home.Open();
    // Changed after the constructor has furnished the scenes and before OpenTp asks for them.
    home.web.scenes[2].Secured = true;
    home.web.scenes[3].ApprovalStatus = "sent";
    list.OpenTp("1");
    HomeWeb::Until(home.stage, [&] { return list.InScenes(); });
    home.stage.Run(0.3);
    home.stage.Click(*list.sceneTpContent->children()[0]);
    home.Save();
  }
}

PICTURE("home-messages") {
  for (const HomeLook& look : HomeLooks) {
    Home empty("empty", look, 0);
    empty.Open();
    empty.Save();
  }
  Home laptop("empty-laptop", HomeLooks[1], 0);
  QueltUiScale::Set(QueltUiScale::Size::Larger);  // as windows of this size have it
  laptop.Open();
  laptop.Save();
}

PICTURE("home-failed") {
  Home home("failed", HomeLooks[1], 10);
  // Set before Open, so the first loading of the list already meets it.
  home.web.broken = 3;
  home.Open();
  home.Save();
}

PICTURE("home-worlds-failed") {
  Home home("worlds-failed", HomeLooks[1], 10);
  home.Open();
  // Set after Open, so the list itself loads well and the trouble falls on the worlds asked for
  // next.
  home.web.broken = 1;
  HomeUIDisabler::Instance->ShowQueltSpace();
  HomeWeb::Until(home.stage, [] { return QueltSpaceManager::instance.Get()->spacesReady; });
  home.Save();
}

PICTURE("home-password") {
  Home home("password", HomeLooks[1], 10);
  home.Open().OpenTp("4");
  home.Save();
}

PICTURE("home-profile") {
  Home home("profile", HomeLooks[1], 10);
  home.Open();
  home.stage.Run(0.2);
  QueltProfileMenu::Shown.Get()->Open();
  home.Save();
}

PICTURE("home-worlds") {
  for (const HomeLook& look : {HomeLooks[0], HomeLooks[3]}) {
    Home home("worlds", look, 10);
    home.Open();
    HomeUIDisabler::Instance->ShowQueltSpace();
    HomeWeb::Until(home.stage, [] { return QueltSpaceManager::instance.Get()->spacesReady; });
    home.stage.Run(1);
    home.stage.Click(*QueltSpaceManager::instance.Get()->queltSpaceContent->children()[1]);
    home.Save();
  }
}
