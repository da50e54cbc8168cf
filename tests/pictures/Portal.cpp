/*
 * Shoots the pages and sheets where spaces and scenes are made, fed by a pretended web instead of
 * a real one. A Portal sets size and language, fills the web with data, opens it on its stage and
 * goes to the portal's tab; a picture then brings up its page or sheet from there and calls Save,
 * which waits for calm. Desktop and phone often show different states of the same page, so one
 * pair of pictures covers both.
 */
#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/QueltApprovalSheet.h"
#include "app/making/portal/QueltVisibilitySheet.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/sharing/QueltJoinCodeSheet.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "base/data/Assets.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/HomeWeb.h"

using namespace Quelt::UI;
using namespace Quelt::Approval;

namespace {

// The pages where one makes spaces, on a desktop in English and on a phone in French.
struct Portal {
  // Members are made in this order and destroyed in reverse, so the web goes before the stage that
  // it was opened on.
  Stage stage{StartQuelt};
  HomeWeb web;
  bool phone;
  std::string name;
  TPAllInterfacesManager* pages = nullptr;

  // With no spaces, nothing is furnished, and the wait for a first TPElement at the end is
  // skipped, since none would come.
  Portal(const std::string& what, bool onPhone, int spaces = 9)
      : phone(onPhone), name(what + (onPhone ? "-phone" : "")) {
    Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
    QueltLoc::SetLanguage(phone ? "fr" : "en");
    const bool french = Picture::InFrench();  // the caller may want another one
    if (spaces) web.Furnish(spaces, french);
    // Mixes the states by index: See is "0" for spaces 3 and 7, while ApprovedScenes runs 0, 1, 2
    // and starts again. Space 3 thus has See "0" and no approved scenes.
    for (size_t i = 0; i < web.spaces.size(); ++i) {
      web.spaces[i].See = i % 4 == 3 ? "0" : "1";
      web.spaces[i].ApprovedScenes = static_cast<int>(i % 3);
    }
    constexpr const char* States[] = {"draft", "sent", "approved", "rejected"};
    // The four states repeat, so scene 1, the one that Scene() hands out, is "sent".
    for (size_t i = 0; i < web.scenes.size(); ++i) web.scenes[i].ApprovalStatus = States[i % 4];
    web.approval = {
        {"Status", "rejected"},
        {"Reason", french ? "Le texte du tableau est trop petit." : "The words on the board are too small."},
        {"History",
         {{{"Id", 1},
           {"Status", "rejected"},
           {"Message", french ? "Pour les nouveaux collègues." : "For new colleagues."},
           {"Reason", french ? "Le texte du tableau est trop petit." : "The words on the board are too small."},
           {"CreatedAt", "2026-11-02 09:14:00"},
           {"DecidedAt", "2026-11-03 16:40:00"}}}}};
    // One document of each type; the last has no "fichier", unlike the other two.
    web.documents = {
        {{"Id", "1"}, {"titre", french ? "chaise" : "chair"}, {"type", "3D"}, {"fichier", "/chair.glb"}},
        {{"Id", "2"},
         {"titre", french ? "Le jardin le soir, après la pluie" : "The garden in the evening, after the rain"},
         {"type", "IMG"},
         {"fichier", "/covers/garden.png"}},
        {{"Id", "3"}, {"titre", french ? "oiseaux" : "birds"}, {"type", "AUDIO"}}};
    // Comes after the data is in place, because the pages are filled from the web once they open.
    web.Open(stage);
    stage.Run(0.3);
    stage.Click("Tabs/PortalPanel");
    pages = stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>();
    if (spaces) HomeWeb::Until(stage, [&] { return stage.Find("Menus/PortalPanel").Below<TPElement>(false); });
  }
  // Each call makes an object of its own from the web's entry, so two calls share nothing.
  std::shared_ptr<TPScene> Scene() { return std::make_shared<TPScene>(web.scenes[1]); }
  std::shared_ptr<SimpleTP> Space() { return std::make_shared<SimpleTP>(web.spaces[0]); }
  void Save() {
    web.Settle(stage);
    // The condition is never met, so this runs for its whole limit of 1 and gives the page time to
    // come to rest after the web has settled.
    HomeWeb::Until(stage, [] { return false; }, 1);
    Picture::Save(stage, "portal-" + name);
  }
};

}  // namespace

PICTURE("portal-spaces") {
  // Each Portal is a temporary that lives until its Save returns, so its stage is gone before the
  // next one is built.
  for (bool phone : {false, true}) Portal("spaces", phone).Save();
  Portal("none", false, 0).Save();
}

PICTURE("portal-scenes") {
  for (bool phone : {false, true}) {
    Portal portal("scenes", phone);
    portal.pages->ShowSceneList(*portal.Space());
    // The list fills some time after it is asked for; the phone joins a scene from it only once a
    // SceneElement is there.
    HomeWeb::Until(portal.stage, [&] { return portal.stage.Find("Levels").Below<SceneElement>(false); });
    portal.stage.Run(0.5);
    if (phone) portal.pages->SceneLister->OnClickJoinScene(portal.Scene());
    portal.Save();
  }
}

PICTURE("portal-space-form") {
  for (bool phone : {false, true}) {
    Portal portal("space-form", phone);
    portal.pages->ShowCreateTPInterface();
    // The desktop's form is filled in and the phone's is left empty before both press the button
    // to create, so the two pictures show different outcomes.
    if (!phone) {
      portal.pages->createTpInterface->title->SetText(Picture::InFrench() ? "Journée d’accueil"
                                                                          : "Welcome day for new colleagues");
      portal.pages->createTpInterface->description->SetText(
          Picture::InFrench() ? "Une matinée pour se connaître." : "A morning to get to know each other.");
      // Forget does not wait for the image, so the stage has to run until its path is set;
      // otherwise the form would be sent without it.
      portal.pages->createTpInterface->OnFinishSelectImage(Assets::Path("pictures/garden.jpg")).Forget();
      HomeWeb::Until(portal.stage, [&] { return !portal.pages->createTpInterface->choosenImagePath.empty(); });
      portal.stage.Find("SpaceVisibility/See/Choice1").Need<Button>().clicked();  // phones show it further down
    }
    portal.pages->createTpInterface->OnClickCreateTP();
    portal.Save();
  }
}

PICTURE("portal-scene-form") {
  for (bool phone : {false, true}) {
    Portal portal("scene-form", phone);
    // The phone changes an existing scene while the desktop starts a new one;
    // "portal-scene-change" adds the change on a desktop.
    if (phone)
      portal.pages->ShowUpdateSceneInterface(portal.Scene());
    else
      portal.pages->ShowCreateSceneInterface(1);
    portal.Save();
  }
}

PICTURE("portal-scene-change") {
  Portal portal("scene-change", false);
  portal.pages->ShowUpdateSceneInterface(portal.Scene());
  portal.Save();
}

PICTURE("portal-documents") {
  for (bool phone : {false, true}) {
    Portal portal("documents", phone);
    portal.pages->ShowSceneUploadDocuments(portal.Scene());
    portal.Save();
  }
}

PICTURE("portal-approval") {
  for (bool phone : {false, true}) {
    Portal portal("approval", phone);
    QueltApprovalSheet::Open(portal.Scene(), {});
    portal.Save();
  }
}

PICTURE("portal-visibility") {
  for (bool phone : {false, true}) {
    Portal portal("visibility", phone);
    // The sheet has two entrances: the phone takes the one for a space, the desktop the one for a
    // scene.
    if (phone)
      QueltVisibilitySheet::OpenSpace(portal.Space(), {});
    else
      QueltVisibilitySheet::OpenScene(portal.Scene(), {});
    portal.Save();
  }
}

PICTURE("portal-share") {
  for (bool phone : {false, true}) {
    Portal portal("share", phone);
    // As with visibility, the phone shares the space and the desktop the scene.
    if (phone)
      Quelt::Share::QueltShareSheet::Open(Quelt::Share::ShareTarget::SpaceTp(*portal.Space()));
    else
      Quelt::Share::QueltShareSheet::Open(Quelt::Share::ShareTarget::Scene(*portal.Scene()));
    portal.Save();
  }
}

PICTURE("portal-code") {
  for (bool phone : {false, true}) {
    Portal portal("code", phone);
    Quelt::Share::QueltJoinCodeSheet::Open();
    // The desktop keeps the empty field, and the phone shows one with four characters typed.
    if (phone) portal.stage.TypeInto("QueltJoinCode/Card/Body/Field", "k7q1");
    portal.Save();
  }
}
