#include <gtest/gtest.h>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "app/interface/files/FileDialog.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/QueltApprovalSheet.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/network/Multiplayer.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltApprovalSheet;

namespace {

// Somebody new, on the pages where one makes spaces.
struct Maker : Visitor {
  using Visitor::Visitor;
  TPAllInterfacesManager& Pages() { return *stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>(); }

  // With the hands, as far as the sample pictures lead.
  void ChoosePicture(const std::string& page) {
    stage.Click(page + "/Body/Side/form.picture.choose");
    ASSERT_TRUE(FileDialog::IsOpen());
    Run(0.4);
    for (Label* label : stage.Find("FileDialog").AllBelow<Label>(false)) {
      if (label->text() != "garden.jpg") continue;
      stage.Click(label->node().Above<QueltButton>()->node());
      break;
    }
    stage.Click("FileDialog/Card/Foot/Confirm");
    ASSERT_FALSE(FileDialog::IsOpen());
  }
  std::string Status(const std::string& page) { return stage.Find(page + "/Body/Side/Status").Get<Label>()->text(); }
  void CreateSpace(const std::string& title) {
    stage.Click("home.createSpace");
    ASSERT_TRUE(Until([&] { return !Pages().createTpInterface->categories.empty(); }));
    Run(0.3);
    stage.TypeInto("SpaceName", title);
    stage.TypeInto("SpaceDescription", "Where we meet");
    stage.TypeInto("SpaceTags", "welcome");
    ChoosePicture("SpaceForm");
    ASSERT_TRUE(Until([&] { return !Pages().createTpInterface->choosenImagePath.empty(); }, 10));
    stage.Click("SpaceForm/Body/Side/Submit");
    ASSERT_TRUE(Until([&] { return Pages().SceneLister->node().shown() && Pages().SceneLister->view->onLevels; }, 20))
        << Status("SpaceForm");
  }
};

}  // namespace

TEST(Portal, SomebodyNewMakesASpaceAndASceneAndEntersIt) {
  Maker nora("nora");
  Stage& stage = nora.stage;
  nora.CreateSpace("Welcome day");
  if (testing::Test::HasFatalFailure()) return;
  EXPECT_EQ(nora.Pages().SceneLister->view->heading->text(), "Welcome day");
  ASSERT_TRUE(nora.Until([&] { return stage.Find("Levels/Empty").shown(); }));

  stage.Click("Levels/Head/levels.create");
  MySceneCreator& form = *nora.Pages().createSceneInterface;
  ASSERT_TRUE(nora.Until([&] { return bool(form.latestEnvironemntSelected); }));
  stage.Click("SceneForm/Body/Side/Submit");
  EXPECT_EQ(nora.Status("SceneForm"), QueltLoc::Get("form.titleShort"));
  nora.Run(0.3);
  stage.TypeInto("SceneName", "First steps");
  stage.TypeInto("SceneDescription", "Look around");
  nora.ChoosePicture("SceneForm");
  ASSERT_TRUE(nora.Until([&] { return !form.choosenImagePath.empty(); }, 10));
  stage.Click("SceneForm/Body/Side/Submit");
  ASSERT_TRUE(nora.Until([] { return QueltPopup::IsOpen(); })) << nora.Status("SceneForm");

  // It may be listed for everybody, once somebody has looked at it.
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  ASSERT_TRUE(nora.Until([] { return QueltApprovalSheet::IsOpen(); }));
  nora.Run(0.6);
  stage.TypeInto("QueltApproval/Card/Body/Field", "For the new ones");
  stage.Click("QueltApproval/Card/Footer/approval.send");
  ASSERT_TRUE(nora.Until([] { return !QueltApprovalSheet::IsOpen(); }));
  ASSERT_TRUE(nora.Until([&] {
    auto* card = stage.Has("Levels/Cards/First steps") ? nullptr : stage.Find("Levels").Below<SceneElement>(false);
    return card && card->sceneData->ApprovalStatus == "sent";
  }));

  nora.Run(0.5);
  stage.Click("First steps");
  nora.Run(0.6);
  stage.Click("Levels/Details/Column/WaysIn/Together");
  ASSERT_TRUE(nora.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
}
