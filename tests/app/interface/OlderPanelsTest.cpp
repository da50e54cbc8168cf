/*
 * Builds panels the way older screens have them and checks the helpers that give them newer
 * behaviour: popups in place of their questions, paths that survive a move, download prompts,
 * tabs, grids and links. The fixture makes a screen whose buttons write their names into Pressed,
 * so a test can answer in the new popup and see which old button was pressed for it.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/LabelLinkHandler.h"
#include "app/interface/kit/QueltHudPath.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/questions/QueltDownloadPrompt.h"
#include "app/interface/questions/QueltLegacyPopupBridge.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/SceneHelpers.h"
#include "app/interface/widgets/Tab.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

struct Pressed : Component {
  std::string buttons;
};

// Panels as older screens have them: plain labels and buttons, found by their names.
struct OlderPanels : testing::Test {
  Stage stage{StartQuelt};
  Node& screen = stage.Add("MainScreenUI");
  Pressed& pressed = screen.Add<Pressed>();
  OlderPanels() {
    screen.Add<Canvas>();
    screen.Add<PointerTester>();
  }
  // The panel starts switched off, since the helpers react when it's switched on. Its buttons are
  // children named as given, each with its words in a label below.
  Node& Panel(std::string name, std::initializer_list<std::pair<const char*, const char*>> buttons,
              const char* message = "Sure?") {
    Node& panel = Factory::Rect(screen, std::move(name));
    panel.SetActive(false);
    Factory::Text(panel, "Message", TextRole::Body, "", message);
    for (const auto& [button, words] : buttons) {
      Node& node = Factory::Rect(panel, button);
      Factory::Text(node, "Text", TextRole::Body, "", words);
      // The listener belongs to pressed, a component on the screen, and so doesn't depend on the
      // panel.
      node.Add<Button>().clicked.Listen({&pressed, [this, button] { pressed.buttons += std::string(button) + " "; }});
    }
    return panel;
  }
  std::string Popup(const char* part) {
    return stage.Shown(std::string("QueltPopup/Blocker/Panel/") + part).Below<Label>()->text();
  }
};

TEST_F(OlderPanels, AskThroughThePopup) {
  // Plain words for yes and no, in French and with blanks around them too, give way to the popup's
  // own. A word that says more, such as "Retry", is kept, and a missing no becomes "Cancel". The
  // title comes from the panel's name, written with or without blanks.
  struct {
    const char *name, *yes, *no, *title, *confirm, *cancel;
  } panels[] = {{"ConfirmSomething", "Oui", " Annuler ", "Are you sure?", "Yes", "Cancel"},
                {"ConfirmLeaveGame", "Yes", "No", "Close Quelt?", "Close", "Stay"},
                {"Confirm leave room", "Yes", "No", "Leave this scene?", "Leave", "Stay"},
                {"Again", "Retry", "", "Are you sure?", "Retry", "Cancel"}};
  auto& bridge = screen.Add<QueltLegacyPopupBridge>();
  for (const auto& it : panels) {
    Node& panel = Panel(it.name, {{"YesButton", it.yes}, {"Other", it.no}});
    // No node is called Moved, so the panel has to be found by the last part of its path.
    bridge.paths = {std::string("Moved/") + it.name};
    bridge.Bind(&screen);
    for (const char* answer : {"ConfirmButton", "CancelButton"}) {
      panel.SetActive(true);
      stage.Run(0.4);
      // The old panel hides itself as soon as the popup has taken over its question.
      EXPECT_FALSE(panel.active()) << it.name;
      EXPECT_EQ(Popup("Title"), it.title);
      EXPECT_EQ(Popup("Buttons/ConfirmButton"), it.confirm);
      EXPECT_EQ(Popup("Buttons/CancelButton"), it.cancel);
      stage.Click(answer);
    }
  }
  // Confirm presses the old yes and Cancel the other button, once each for four panels.
  EXPECT_EQ(pressed.buttons, "YesButton Other YesButton Other YesButton Other YesButton Other ");
}

// With no button that means yes, the popup couldn't pass an answer on, so the panel must stay
// visible and usable.
TEST_F(OlderPanels, WithoutAYesStayAsTheyAre) {
  Node& panel = Panel("ConfirmSomething", {{"Fine", "Fine"}});
  auto& bridge = screen.Add<QueltLegacyPopupBridge>();
  bridge.paths = {"ConfirmSomething"};
  bridge.Bind(&screen);
  panel.SetActive(true);
  stage.Run(0.2);
  EXPECT_TRUE(panel.active());
  EXPECT_FALSE(QueltPopup::IsOpen());
}

TEST_F(OlderPanels, AreFoundWhereverTheyMoved) {
  Node& menu = Factory::Rect(screen, "Menu");
  Factory::Rect(menu, "Record");
  Node& button = Factory::Rect(Factory::Rect(menu, "Buttons"), "Record");
  button.Add<Button>();
  // The exact path wins. Failing that, a node that matches the end of the path is taken:
  // "Buttons/Record" is found though it lies under Menu.
  EXPECT_EQ(QueltHudPath::Resolve(&screen, "Menu/Record"), menu.Child("Record"));
  EXPECT_EQ(QueltHudPath::Resolve(&screen, "Buttons/Record"), &button);
  // With true, the match must be a button, so the plain Record that comes first is passed over.
  EXPECT_EQ(QueltHudPath::Resolve(&screen, "Gone/Record", true), &button);
  EXPECT_EQ(QueltHudPath::Resolve(&screen, "Gone/Record"), menu.Child("Record"));
  EXPECT_EQ(QueltHudPath::Resolve(&screen, "Gone"), nullptr);
}

TEST_F(OlderPanels, DownloadsAreAskedForWithWhatIsKnown) {
  // A size of 0 means unknown, and then the size in the old message is used if there is one. An
  // announced size goes before it: 3 << 20 bytes are 3 MB, not the 12 MB of the text. A subject
  // picks the wording that names it.
  struct {
    int64_t bytes;
    const char *subject, *message;
    std::string asked;
  } cases[] = {{0, "", "Download more?", QueltLoc::Get("download.messageUnknown")},
               {0, "", "Download more (12 MB)?", QueltLoc::Get("download.message", {"12 MB"})},
               {3 << 20, "", "Download more (12 MB)?", QueltLoc::Get("download.message", {"3 MB"})},
               {3 << 20, "Castle", "", QueltLoc::Get("download.model", {"Castle", "3 MB"})}};
  for (const auto& it : cases) {
    Node& window = Panel("AdditionalPermission", {{"Deny", "No"}, {"Allow", "Yes"}}, it.message);
    QueltDownloadPrompt::Announce(it.bytes, it.subject);
    QueltDownloadPrompt::Watch(&screen);
    QueltDownloadPrompt::Watch(&window);  // once is enough
    window.SetActive(true);
    stage.Run(0.3);
    // The window is made invisible but stays active, because whoever opened it closes it later;
    // its alpha must then be back at 1 for the next time.
    EXPECT_EQ(window.Get<Group>()->alpha(), 0);
    EXPECT_EQ(Popup("Message"), it.asked);
    stage.Click("ConfirmButton");
    window.SetActive(false);
    stage.Frame();
    EXPECT_EQ(window.Get<Group>()->alpha(), 1);
    // The next round makes a window of the same name, which mustn't be mistaken for this one.
    DestroyNow(window);
  }
  EXPECT_EQ(pressed.buttons, "Allow Allow Allow Allow ");
}

TEST_F(OlderPanels, TabsShowOneContent) {
  auto& strip = screen.Add<TabsUI>();
  std::vector<Tab*> tabs;
  for (int i = 0; i < 3; ++i) {
    Image& image = Factory::Panel(screen, "Tab", ColorRole::None, 0);
    tabs.push_back(&image.node().Add<Tab>([&](Tab& tab) {
      tab.TabImage = image;
      tab.tabContainer = Factory::Rect(screen, "Content").node();
    }));
    strip.tabs.push_back(tabs.back());
  }
  stage.Frame();
  // Switching one tab on must switch the other two off, their contents and colours included.
  tabs[2]->setTabActive(true);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(tabs[i]->tabContainer->active(), i == 2);
    EXPECT_EQ(tabs[i]->TabImage->color(), (i == 2 ? Color{1, 1, 1, 1} : tabs[i]->InactiveColor));
  }
}

TEST_F(OlderPanels, GridsFillTheirBox) {
  Node& grid = Factory::Rect(screen, "Grid");
  grid.Get<Box>()->SetSize({210, 160});
  grid.Add<GridLayout>().SetSpacing({10, 5});
  for (int i = 0; i < 5; ++i) Factory::Rect(grid, "Cell");
  grid.Add<ResponsiveGridLayout>();
  stage.Frame();
  // Five cells in two columns need three rows: (210 - 10) / 2 = 100 wide and (160 - 2 * 5) / 3 =
  // 50 high.
  EXPECT_EQ(grid.Get<GridLayout>()->cell(), (Vector2{100, 50}));
}

TEST_F(OlderPanels, AddressesInTextsAreLinks) {
  struct Hearer : Component {
    std::string told;
    void Hear(const std::string& words) { told = words; }
  };
  auto& hearer = screen.Add<Hearer>();
  LabelLinkHandler::ClickedOnLink.Get().Listen(&hearer, &Hearer::Hear);
  Label& label =
      Factory::Text(screen, "Words", TextRole::Body, "", "<link=\"17\">Marie</link>, see https://quelt.example/a?b=1.");
  // The box is made as large as the unwrapped text, so that a click 4 from its left edge falls on
  // the first word.
  label.SetWrap(false).box().SetSize(label.Preferred());
  label.node().Add<LabelLinkHandler>();
  stage.Frame();
  EXPECT_EQ(label.layout().markup().links, (std::vector<std::string>{"17", "https://quelt.example/a?b=1."}));
  stage.ClickAt({label.box().Corners()[0].x + 4, stage.Reach(label.node()).y});
  // Listeners get the words that were clicked, not the "17" of the link.
  EXPECT_EQ(hearer.told, "Marie");
}

}  // namespace
