/*
 * Hooks sharing into the program before its first scene. Once home is built, AddToHome adds the
 * joiner, the button for entering a code, and a share button on the details of scenes and of
 * spaces. A change of language fetches the title of the current scene anew. In a room, a tool
 * opens and closes the share sheet.
 */
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/HomeParts.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/home/lists/spaces/TPDefiner.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/making/sharing/QueltJoinCodeSheet.h"
#include "app/making/sharing/QueltSceneDetails.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/making/sharing/SceneJoiner.h"
#include "app/room/MainSceneUI.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using namespace Quelt::Share;
using Quelt::Creator::CreatorUI;

namespace {

// The space whose details are open at home.
std::optional<ShareTarget> Chosen(const TPSLoader& list) {
  Node* row = list.chosen();
  // A row is tried as a scene first and then as a space. Without a chosen row, or with one whose
  // record is not set, there is nothing to share.
  if (auto* scene = row ? row->Get<TPSceneDefiner>() : nullptr; scene && scene->myScene)
    return ShareTarget::Scene(*scene->myScene);
  if (auto* space = row ? row->Get<TPDefiner>() : nullptr; space && space->myTp)
    return ShareTarget::SpaceTp(*space->myTp);
  return {};
}

// In the sheet that tells about what was chosen, beside its button to close.
Button& AddShare(Node& sheet, std::function<std::optional<ShareTarget>(Node&)> target) {
  QueltButton& share = CreatorUI::IconButton(sheet, "Share", "share", "browse.share.tip", {}, ControlSize::Small,
                                             ButtonVariant::Secondary);
  HomeParts::PlaceSign(share, 1);
  // The card has to be on the button's own node, where its OnEnable looks for the button.
  share.node().Add<QueltShareCard>([&](QueltShareCard& card) { card.target = std::move(target); });
  return share;
}

void AddToHome(Node& menus, Node& topBar) {
  menus.scene().Add("SceneJoiner").Add<SceneJoiner>();
  QueltButton& code = CreatorUI::Button(topBar, "code.home", ButtonVariant::Secondary, "pin",
                                        Action<>(&QueltJoinCodeSheet::Toggle), ControlSize::Medium, "code.home.tip");
  code.node().name = "JoinCode";
  // Puts the button before all others in the bar.
  code.node().SetIndex(0);

  TPSLoader& list = *menus.Below<TPSLoader>();
  // The list is held as a Ref and read at each press, so one button serves whichever row is chosen
  // then.
  list.copyLinkBt = AddShare(*list.sceneDetailsMenu, [from = Ref<TPSLoader>(list)](Node&) { return Chosen(*from); });
  QueltSpaceManager& worlds = *menus.Below<QueltSpaceManager>();
  worlds.copyLinkBt =
      AddShare(*worlds.queltSpaceUI->node().Child("Details"), [from = Ref<QueltSpaceManager>(worlds)](Node&) {
        // No previewed space means no target, and the press then does nothing.
        return from->previewedSpace ? std::optional(ShareTarget::Space(*from->previewedSpace)) : std::nullopt;
      });
}

// Some scenes have a name in each language, which the backend knows.
Task<> TranslateTitle() {
  // Scene and language are noted before the wait and compared after it. If somebody goes from
  // scene 12 to scene 15 meanwhile, the title of 12 must not be put on 15.
  const int scene = TPSaver::SceneId();
  const std::string language = QueltLoc::Language();
  const std::optional<TPMinified> told = co_await QueltSceneDetails::Get(scene);
  if (!told || scene != TPSaver::SceneId() || !MainSceneUI::Instance) co_return;
  if (language != QueltLoc::Language()) co_return;  // changed again meanwhile: the answer to that may have come first
  // The name is stored before ShowNames is called. ShareTarget::Here also takes its title from
  // there for a scene, so a sheet opened later gets the translated one.
  SceneData::instance->sceneName = told->Titre;
  MainSceneUI::Instance->ShowNames();
}

}  // namespace

void StartMakingSharing(Start& start) {
  start.BeforeFirstScene([] {
    HomeBuilt->Listen(Action<Node&, Node&>(&AddToHome));
    QueltLoc::Changed().Listen(Action<>([] { TranslateTitle().Forget(); }));
    RoomTools::Add({.id = "Share",
                    .group = RoomTool::Group::Top,
                    .icon = "share",
                    .label = "share.title",
                    .tip = "share.room.tip",
                    .press = [] { QueltShareSheet::IsOpen() ? QueltShareSheet::Close() : QueltShareSheet::OpenHere(); },
                    .shown = [] { return UserData::Instance && UserData::Instance->isLoggedIn && ShareTarget::Here(); },
                    .lit = &QueltShareSheet::IsOpen,
                    .inEditing = true,
                    .wrist = {.label = "share.short"}});
  });
}
