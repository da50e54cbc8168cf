/*
 * Builds the whole panel in code and hands its parts to one TPSLoader, which then runs it.
 * BuildSpacesPanel makes the two card patterns first, then the list component, both scroll views,
 * the head, the details sheet, the error line and the password dialog. The builders store the
 * nodes they make in the loader's fields and point the buttons at its methods, so later steps rely
 * on fields filled by earlier ones. After that, the loader shows and hides these parts as people
 * move between spaces and scenes.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/HomeParts.h"
#include "app/home/lists/QueltEnterAs.h"
#include "app/home/lists/QueltListFilter.h"
#include "app/home/lists/QueltTpCard.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPScenesLoader.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/LabelLinkHandler.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QuestionCard.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/lists/QueltScroll.h"

// The spaces of who is signed in: their cards, the scenes of the one that was opened, and details of what is chosen.

using namespace Quelt::UI;
using namespace HomeParts;
using Factory = QueltUIFactory;

namespace {

constexpr float SpaceWords = 108, SceneWords = 82;  // what cards have below their pictures

// Looked up in the theme that is current while the panel is built. What is returned is a plain
// colour, not a role.
Color ColorOf(ColorRole role) { return QueltThemes::Current()->Resolve(role); }

// Makes the pattern for the rows of scenes. The definer, the entrance and the face all sit on the
// card's own node, which lets RoomJoinPhoton find its TPSceneDefiner there. A click on the card
// joins together with others, not alone.
Node& BuildSceneCard(Node& shelf) {
  Card card = BuildCard(shelf, "Scene", SceneWords);
  card.node.Add<TPSceneDefiner>([&](TPSceneDefiner& definer) { definer.sceneName = card.title; });
  auto& enters = card.node.Add<RoomJoinPhoton>();
  card.node.Get<Button>()->clicked.Listen(&enters, &RoomJoinPhoton::onClickJoinRoom);
  card.node.Add<QueltSceneCard>([&](QueltSceneCard& face) {
    face.cover = card.cover;
    face.coverLoading = card.placeholder;
    face.title = card.title;
  });
  return card.node;
}

// Makes the pattern for the rows of spaces. It needs the finished scene card, because its
// TPScenesLoader takes that one as the pattern for the scenes it lists.
Node& BuildSpaceCard(Node& shelf, Node& sceneCard) {
  Card card = BuildCard(shelf, "Space", SpaceWords);
  Label& owner = IconLine(card.node, "Owner", "person", 15);
  Image& lock = QueltIconSprites::Make(card.node, "Lock", "lock", 20, ColorOf(ColorRole::TextSecondary));
  // Anchored and pivoted at the lower right corner, so the negative x moves the lock inwards by
  // the inset and 15 lifts it from the bottom edge.
  lock.box().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({-CardInset, 15});
  Image& veil = Factory::Panel(*card.cover.node().parent(), "Opening", ColorRole::Overlay, 0);
  // The veil lies over the picture while a space opens, and must not catch the clicks meant for
  // the card.
  veil.pointerTarget = false;
  Factory::Stretch(veil.box());
  QueltIconSprites::Make(veil, "Spinner", "autorenew", 40, ColorOf(ColorRole::Accent)).node().Add<QueltSpinner>();
  // Hidden until the face needs it; the node is handed to QueltTpCard below as its opening part.
  veil.node().SetActive(false);
  card.node.Add<TPDefiner>([&](TPDefiner& definer) { definer.tpName = card.title; });
  auto& opens = card.node.Add<TPScenesLoader>([&](TPScenesLoader& made) {
    made.uiElementPrefab = sceneCard;
    made.closedLock = lock.node();
  });
  card.node.Get<Button>()->clicked.Listen(&opens, &TPScenesLoader::onClickScenes);
  card.node.Add<QueltTpCard>([&](QueltTpCard& face) {
    face.cover = card.cover;
    face.coverLoading = card.placeholder;
    face.title = card.title;
    face.owner = owner;
    face.opening = veil.node();
  });
  return card.node;
}

// At the left of the head: what is shown, and how many; at the right: searching, sorting, and loading again.
void BuildHead(Node& panel, TPSLoader& list, Node& spaces, Node& scenes) {
  // The two headings count what is in the contents of the lists, so tpSpawnContent and
  // sceneTpContent have to be set before this is called.
  Box& head = Head(panel);
  QueltButton& back = Quelt::Creator::WayBack::Add(head, "home.tab.spaces", {}, ControlSize::Large);
  // Starts hidden, like the list starts: with the spaces there is nothing to go back to inside the
  // panel.
  back.node().SetActive(false);
  list.returnBtn = back.node();

  Label& own = Heading(head, "Spaces", "browse.title", list.tpSpawnContent, "browse.count.one", "browse.count.many");
  Label& opened = Heading(head, "Scenes", "", list.sceneTpContent, "browse.scenes.one", "browse.scenes.many");
  // The name of a space is written by people, so anything in it that looks like markup is shown as
  // typed.
  opened.SetTags(false);
  list.openedName = opened;
  // The parents are listed, not the labels, so that the count beside each heading appears and
  // disappears with it.
  list.spacesOnly.emplace_back(*own.node().parent());
  list.scenesOnly.emplace_back(*opened.node().parent());

  TextField& search = Search(head, "browse.search");
  list.searchField = search;
  // Each change of the text reaches the loader, which waits for a pause in the typing before it
  // searches.
  search.changed.Listen(&list, &TPSLoader::OnUpdateSearchField);
  DropDown& order = Choice(head, "Order", 164);
  order.node().Add<QueltLocalizedChoices>([](QueltLocalizedChoices& choices) {
    choices.keys = {"browse.order.default", "browse.order.az", "browse.order.za"};
  });
  spaces.Add<QueltListFilter>([&](QueltListFilter& filter) {
    filter.content = list.tpSpawnContent;
    filter.orderControl = order;
  });
  // Only the spaces can be put in order, so the control leaves while scenes are shown.
  list.spacesOnly.emplace_back(order.node());
  list.reloadBtn = Factory::IconButton(head, "Reload", 0xE5D5, "browse.reload.tip", ControlSize::Large);
}

// Builds the sheet that tells about the chosen space or scene. The text scrolls in the middle,
// while the buttons are added to the sheet's column outside the scroll view. Of the two groups of
// buttons, showWaysIn on the loader shows one at a time.
void BuildDetails(Node& panel, TPSLoader& list) {
  Sheet sheet = BuildSheet(panel);
  list.sceneDetailsMenu = sheet.node;
  list.videoImage = sheet.cover;
  list.loadingImage = sheet.spinner;
  list.title = sheet.title;
  // However much there is to read, the ways in stay in sight.
  ScrollView& about = Factory::ScrollView(sheet.column, "About");
  Factory::Size(about.node(), -1, 100, -1, 1);
  about.SetVerticalBar(about.verticalBar(), ScrollView::Bars::WhenNeededBeside, 4);
  about.node().Add<BarInMargin>();
  list.about = about;
  Node& words = about.content()->node();
  Factory::Column(words, 16);
  // Phones are low: the title leaves with what is read below it.
  if (QueltPhoneSize::IsPhone()) sheet.title.node().SetParent(&words, Keep::Local);
  Label& description = Factory::Text(words, "Description", TextRole::Body);
  description.SetTags(false).node().Add<LabelLinkHandler>();
  list.sceneDescriptionField = description;
  Factory::Divider(words);
  Box& facts = Factory::Rect(words, "Facts");
  Factory::Column(facts, 8);
  // The three facts are alike: small text in which markup is not read, since their words come from
  // the data.
  auto fact = [&](std::string name) -> Label& {
    Label& label = Factory::Text(facts, std::move(name), TextRole::BodySmall);
    label.SetTags(false);
    return label;
  };
  list.sceneOwnerField = fact("Creator");
  list.sceneCreationDate = fact("Created");
  list.sceneTag = fact("Tags");

  // The single button is for a space, whose scenes it opens; the group below is for a scene, with
  // one way alone and one together.
  Box& single = Factory::Rect(sheet.column, "SingleWayIn");
  Factory::Column(single, 0);
  QueltButton& enter = Factory::Button(single, "Enter", "browse.enter", ButtonVariant::Primary, ControlSize::Large);
  Factory::FillWidth(enter);
  list.EnterBTN = enter;
  list.singleWayIn = single.node();

  Box& ways = Factory::Rect(sheet.column, "WaysIn");
  Factory::Column(ways, 10);
  // Adds one button to the group and tells it how to enter. The mode is set for the way alone; the
  // other keeps the default of QueltEnterAs.
  auto way = [&](std::string name, std::string_view key, ButtonVariant variant, char32_t glyph, bool solo) {
    QueltButton& button = Factory::Button(ways, std::move(name), key, variant, ControlSize::Large, glyph);
    Factory::FillWidth(button);
    button.node().Add<QueltEnterAs>([&](QueltEnterAs& enters) {
      enters.loader = list;
      enters.solo = solo;
      if (solo) enters.mode = "Trainning Mode";  // spelled as the rooms compare it
    });
  };
  way("Solo", "browse.solo", ButtonVariant::Secondary, 0xF0D3, true);
  // Where "Enter" was for the space: a second tap there leads to the others, not into a room of one's own.
  way("Together", "browse.together", ButtonVariant::Primary, 0xF233, false);
  list.waysIn = ways.node();
  sheet.close.clicked.Listen(&list, &TPSLoader::CloseDetails);
  sheet.node.SetActive(false);
  // The escape key closes the sheet just as its close button does.
  sheet.node.Add<QueltHoldsFocus>().escape = {&list, &TPSLoader::CloseDetails};
}

// The order of the checks is the rule here. Loading, a refused login and existing cards come first
// and keep the message silent. A failed load goes before the search, and the search before "there
// are none", so that somebody whose search finds nothing is not told that they have no spaces.
ListMessage::State WhyEmpty(const TPSLoader& list) {
  if (list.Loading() || ApiConnection::LoginRefused()) return ListMessage::Silent;
  if (ListMessage::HasCards((list.InScenes() ? list.sceneTpContent : list.tpSpawnContent).Get()))
    return ListMessage::Silent;
  // Asked for the spaces alone: CouldNotLoad and Offline speak of the list of spaces, not of the
  // scenes in one.
  if (!list.InScenes() && list.CouldNotLoad()) return list.Offline() ? ListMessage::Offline : ListMessage::Failed;
  if (list.Searching()) return ListMessage::NothingFound;
  return list.InScenes() ? ListMessage::NoScenes : ListMessage::NoSpaces;
}

// Over the foot of the lists, for a moment.
void BuildErrorLine(Node& panel, TPSLoader& list) {
  Image& plate = Factory::Panel(panel, "Error", ColorRole::SurfaceRaised, 10);
  plate.pointerTarget = false;
  // Centred at the lower edge, 32 above it and 48 high. The width of 100 is a mere start, as the
  // fitter below follows the words, which do not wrap.
  plate.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({100, 48}).SetAnchoredPosition({0, 32});
  Factory::Row(plate, 10, {16, 20, 0, 0});
  plate.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  QueltIconSprites::Make(plate, "Icon", "error", 22, ColorOf(ColorRole::Danger));
  Label& words = Factory::Text(plate, "Words", TextRole::Body, "", "", Align::MiddleLeft);
  words.SetWrap(false).SetTags(false);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  list.ErrorTxt = words;
  plate.node().SetActive(false);
}

// Goes on the panel, not on its content: showPasswordPopUp makes the content's group unusable
// while the dialog is open, and the dialog must not be caught by that.
void BuildPassword(Node& panel, TPSLoader& list) {
  Box& card = BuildDialog(panel, "Password", "browse.password.title");
  Node& scrim = *card.node().parent();
  // For the same reason the scrim answers to no group above it.
  scrim.Add<Group>([](Group& group) { group.SetIgnoresParents(true); });
  QuestionCard::Words(card, "Body", "browse.password.body");
  QueltFieldRefs field = Factory::Field(card, "Field", "browse.password.label", "", true);
  list.passwordField = field.input;
  list.passwordError = field.error;
  QueltButton& cancel = QuestionCard::Answer(card, "Cancel", "common.cancel", ButtonVariant::Secondary);
  QueltButton& open = QuestionCard::Answer(card, "Open", "browse.password.open", ButtonVariant::Primary);
  cancel.clicked.Listen(&list, &TPSLoader::onClickCancelPassword);
  open.clicked.Listen(&list, &TPSLoader::onClickConfirmPassword);
  // Sending the form from the keyboard presses the same button as a click on it.
  card.node().Add<QueltFormNavigation>([&](QueltFormNavigation& keys) { keys.submitButton = open; });
  // The scrim is what gets shown and hidden, and the card goes with it.
  list.passwordPopUp = scrim;
  scrim.Add<QueltHoldsFocus>().escape = {&list, &TPSLoader::onClickCancelPassword};
}

}  // namespace

TPSLoader& BuildSpacesPanel(Node& root) {
  // Has to stay hidden until everything is in place: OnCreate of the loader uses tpSpawnContent
  // and searchField, which are set further down.
  Node& panel = root.AddHiddenChild("SpacesPanel");
  panel.Add<Box>();
  Factory::Stretch(*panel.Get<Box>());
  panel.Add<Group>();
  Node& shelf = panel.AddHiddenChild("Patterns");
  Node& sceneCard = BuildSceneCard(shelf);
  Node& spaceCard = BuildSpaceCard(shelf, sceneCard);

  // All its parts are there before it wakes.
  TPSLoader& list = panel.Add<TPSLoader>();
  list.uiElementPrefab = spaceCard;
  Box& content = Factory::Rect(panel, "Content");
  Factory::Stretch(content);
  // This group covers the lists, the head and the sheet, so turning it off blocks them together
  // while a password is asked for.
  content.node().Add<Group>([&](Group& group) { list.sceneLoaderUI = group; });
  ScrollView& spaces = Cards(content, "SpacesView", SpaceWords);
  ScrollView& scenes = Cards(content, "ScenesView", SceneWords);
  list.tpUI = spaces.node();
  list.sceneUI = scenes.node();
  list.tpSpawnContent = spaces.content()->node();
  list.sceneTpContent = scenes.content()->node();
  scenes.node().SetActive(false);
  ListMessage& message =
      BuildMessage(content, [&list] { return WhyEmpty(list); }, {&list, &TPSLoader::ReloadScenesFromAPI});
  BuildHead(content, list, spaces, scenes);
  // Found by its path, so it can be set only after BuildHead, and the names in the path must match
  // those used there.
  message.beside = content.node().Child("Head/Spaces/Count")->Get<Label>();
  BuildDetails(content, list);
  // Comes after BuildDetails, which makes the sheet. The four parts are looked up by name among
  // the direct children of the content and used without a check, so whoever renames one has to
  // change it here too.
  content.node().Add<RoomForSheet>([&](RoomForSheet& room) {
    room.sheet = list.sceneDetailsMenu;
    room.asCard = true;
    for (std::string_view name : {"SpacesView", "ScenesView", "Head", "Message"})
      room.beside.emplace_back(content.node().Child(name)->Get<Box>());
  });
  BuildErrorLine(panel, list);
  BuildPassword(panel, list);
  return list;
}
