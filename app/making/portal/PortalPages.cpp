/*
 * Builds the portal panel in code, with its lists, forms and card patterns, and ties them
 * together. BuildPortal adds the TPAllInterfacesManager before the pages, because BuildLists
 * writes both listers and the status line into it. The cards are built under a hidden node and
 * handed to the listers as patterns. Both grids stand on one page and share its Group and its
 * status line.
 */
#include "app/making/portal/PortalPages.h"

#include "app/home/lists/HomeParts.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MySceneDocumentsUpload.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTPCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/QueltOpenInAllSpaces.h"
#include "app/making/portal/QueltVisibilitySheet.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/making/sharing/ShareTarget.h"

// The lists of one's spaces and of their scenes.

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

// The height kept for the words of a card. The cards, their grids and the strip of tools all take
// it from here, so they have to change together.
constexpr float CardWords = 80;

// Fingers find "..." beside the end of its name, as on the cards of the catalogue.
void AddMenu(HomeParts::Card& card, Box& tools, const std::vector<QueltButton*>& rare) {
  constexpr float Sign = 44, Middle = 28;
  const float finger = QueltFingerSize::Apart(card.node, Sign);
  // Replaces the strip that BuildElement laid out for the same box. The middle of the sign stays
  // 28 in from the right edge and 28 up from the bottom whatever its size; at 44 it reaches from 6
  // to 50 on both sides of that corner.
  tools.SetAnchors({1, 0}).SetPivot({0.5f, 0.5f}).SetSize({finger, finger}).SetAnchoredPosition({-Middle, Middle});
  // Ends the name 44 earlier, so that a long one doesn't run under the sign.
  card.title.box().SetOffsetMax(card.title.box().offsetMax() - Vector2{Sign, 0});
  QueltButton& more = Quelt::Creator::RowTools::InMenu(tools, rare, ControlSize::Medium);
  more.SetVariant(ButtonVariant::Icon);
  Factory::Size(more, finger, finger);
}

// A card with what one can do to its thing: under a pointer over its picture, for fingers in a menu.
template <class Element>
Element& BuildElement(Node& patterns, std::string name, std::string_view editTip, std::string_view deleteTip) {
  HomeParts::Card card = HomeParts::BuildCard(patterns, std::move(name), CardWords);
  const bool over = DeviceManager::IsDesktop();
  Image& plate = Factory::Panel(card.node, "Tools", over ? ColorRole::Surface : ColorRole::None, 10);
  plate.pointerTarget = false;
  // For fingers only the picture of the plate is off. Its box is still needed, as AddMenu turns it
  // into the place of the menu.
  plate.SetEnabled(over);
  Box& tools = plate.box();
  constexpr float Foot = CardWords + 8, Side = 18, High = 44;
  // The strip starts 8 above the words, so it covers 88 to 132 from the bottom of the card and
  // keeps 18 from either side.
  tools.SetAnchors({0, 0}, {1, 0}).SetPivot({0, 0}).SetOffsetMin({Side, Foot}).SetOffsetMax({-Side, Foot + High});
  Factory::Row(tools, 4, over ? Padding{2, 2, 2, 2} : Padding{}, over ? Align::MiddleLeft : Align::MiddleCenter);
  QueltCardFeel::On(card.node, card.node.Get<Image>(), &tools.node().Add<Group>());  // seen under the pointer
  auto tool = [&](const char* called, const char* icon, std::string_view tip) -> QueltButton& {
    return CreatorUI::IconButton(tools, called, icon, tip, {}, ControlSize::Medium, ButtonVariant::Ghost);
  };
  QueltButton& edit = tool("Edit", "edit", editTip);
  QueltButton& visibility = tool("Visibility", "tune", "visibility.card.tip");
  visibility.node().template Add<Quelt::Approval::QueltVisibilityButton>();
  QueltButton& share = tool("Share", "share", "browse.share.tip");
  // Captures nothing and searches upwards from the button that was pressed, so that a card shares
  // its own thing and not that of the pattern.
  share.node().template Add<Quelt::Share::QueltShareCard>(
      [](auto& shares) { shares.target = [](Node& button) { return button.Above<Element>()->Shared(); }; });
  CreatorUI::Spring(tools);
  QueltButton& erase = tool("Delete", "delete", deleteTip);
  // The menu takes the four buttons over, so they have to exist by now.
  if (!over) AddMenu(card, tools, {&edit, &visibility, &share, &erase});
  return card.node.Add<Element>([&](Element& element) {
    element.cover = card.cover;
    element.coverLoading = card.placeholder;
    element.title = card.title;
    element.edit = edit;
    element.visibility = visibility;
    element.erase = erase;
  });
}

// References to the parts of one grid, for use while the page is built. What is needed later is
// stored in the lists and the view switch.
struct Grid {
  Node& node;
  Box& head;
  Node& cards;
  Node& empty;
  Box& words;  // in it
};
Grid BuildGrid(Node& page, std::string name, std::string_view icon, std::string_view emptyKey,
               std::string_view emptyLineKey) {
  Box& grid = Factory::Rect(page, std::move(name));
  Factory::Stretch(grid);
  Node& cards = HomeParts::Cards(grid, "Cards", CardWords).content()->node();
  Box& empty = Factory::Rect(grid, "Empty");
  empty.Fill(HomeParts::Margin, 0, HomeParts::Margin, HomeParts::ListTop);
  Factory::Column(empty, 0);
  Box& words = CreatorUI::EmptyState(empty, icon, emptyKey, emptyLineKey);
  // Hidden until ShowEmpty finds that there are no cards.
  empty.node().SetActive(false);
  return {grid, HomeParts::Head(grid), cards, empty, words};
}

// Below the words that say that there is nothing yet. Beside the heading as well, unless the bar above offers the same.
void AddCreate(PortalList& list, const Grid& grid, std::string_view key, bool inBar) {
  const auto button = [key](Node& parent) -> QueltButton& {
    return CreatorUI::Button(parent, key, ButtonVariant::Primary, "add", {}, ControlSize::Large);
  };
  Factory::Size(Factory::Rect(grid.words, "Gap"), -1, 4);
  Button& first = button(grid.words);
  // Where the bar offers the same, this button stays the list's own. It lies inside `empty`, so
  // ShowEmpty leaves it alone.
  list.createSceneBTN = first;
  if (inBar) return;
  Button& create = button(grid.head);
  // Here the button beside the heading becomes the list's own, and ShowEmpty hides it while the
  // one in `empty` is seen.
  list.createSceneBTN = create;
  // The button in `empty` passes its click on, so whoever listens to createSceneBTN hears both.
  first.clicked.Listen(Action<>(&create, [&create] { create.clicked(); }));
}

void BuildLists(Node& panel, Node& patterns, TPAllInterfacesManager& windows) {
  Node& page = panel.AddHiddenChild("Browse");
  Factory::Stretch(page.Add<Box>());
  // One Group for both lists: when either calls EnableCanvas, the whole page is locked or freed.
  Group& group = page.Add<Group>();
  Grid spaces = BuildGrid(page, "Spaces", "meeting_room", "empty.myspaces.title", "empty.myspaces.body");
  Grid levels = BuildGrid(page, "Levels", "view_in_ar", "empty.mylevels.title", "empty.mylevels.body");
  levels.node.SetActive(false);
  HomeParts::Heading(spaces.head, "Heading", "mine.title", spaces.cards, "browse.count.one", "browse.count.many");
  QueltButton& back = Quelt::Creator::WayBack::Add(levels.head, "home.tab.mine", {}, ControlSize::Large);
  // Has no words yet; the view switch below receives it as its heading.
  Label& opened =
      HomeParts::Heading(levels.head, "Heading", "", levels.cards, "browse.scenes.one", "browse.scenes.many");
  // A child of the page and not of a grid, so a message isn't hidden with the grid when the view
  // changes.
  PortalStatus& status = PortalStatus::Build(page);
  Box& line = *status.node().Get<Box>();
  line.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({HomeParts::Margin, 16});
  line.SetOffsetMax({-HomeParts::Margin, 56});
  auto& view = page.Add<QueltViewSwitch>([&](QueltViewSwitch& made) {
    made.spaces = spaces.node;
    made.levels = levels.node;
    made.heading = opened;
  });
  // Runs while a lister is being added and gives it what both kinds have in common. The remaining
  // fields are set by the caller.
  auto fill = [&](PortalList& list, Grid& grid, std::string_view createKey, bool inBar) {
    list.spawnContent = grid.cards;
    list.empty = grid.empty;
    list.errorTxt = status;
    list.uiGroup = group;
    AddCreate(list, grid, createKey, inBar);
    list.windowsManager = windows;
    // `problem` is passed as a function, so the message can read what NotListed sets later instead
    // of the value at building time. TryAgain is virtual, so each list answers with its own.
    HomeParts::BuildMessage(grid.node, [&list] { return list.problem; }, {&list, &PortalList::TryAgain});
  };
  TPElement& spaceCard = BuildElement<TPElement>(patterns, "Space", "mine.space.edit.tip", "mine.space.delete.tip");
  spaceCard.node().Add<QueltOpenInAllSpaces>();
  windows.tpLister = page.Add<MyTpLister>([&](MyTpLister& list) {
    fill(list, spaces, "spaces.create", true);
    list.tpPrefab = spaceCard;
    list.view = view;
  });
  windows.SceneLister = page.Add<MySceneLister>([&](MySceneLister& list) {
    fill(list, levels, "levels.create", false);
    list.scenePrefab = BuildElement<SceneElement>(patterns, "Scene", "mine.scene.edit.tip", "mine.scene.delete.tip");
    list.view = view;
    list.returnBtn = back;
  });
  windows.errorTxt = status;
}

}  // namespace

Node& BuildPortal(Node& menus) {
  Node& panel = menus.AddHiddenChild("PortalPanel");
  Factory::Stretch(panel.Add<Box>());
  panel.Add<Group>();
  Node& patterns = panel.AddHiddenChild("Patterns");
  auto& windows = panel.Add<TPAllInterfacesManager>();
  BuildLists(panel, patterns, windows);
  windows.createTpInterface = BuildSpaceForm(panel);
  windows.createSceneInterface = BuildSceneForm(panel, patterns);
  windows.sceneUploadDocuments = BuildDocuments(panel, patterns);
  // The builders above aren't given the manager, so the forms learn of it only here. Code inside
  // those builders can't count on windowsManager.
  windows.createTpInterface->windowsManager = windows;
  windows.createSceneInterface->windowsManager = windows;
  windows.sceneUploadDocuments->windowsManager = windows;
  return panel;
}
