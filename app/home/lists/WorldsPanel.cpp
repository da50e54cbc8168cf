/*
 * Builds the panel of ready-made spaces in code and ties its parts to one QueltSpaceManager.
 * BuildWorldsPanel makes the manager first, then the card pattern and the list, because the head,
 * the details and the download dialogs take references from it or hand theirs to it. Clicks and
 * typed text go to the manager or to components beside it, and an empty list asks WhyEmpty what to
 * say. BuildShelf runs later, on two finished panels, and shows some of these cards within the
 * other panel's message.
 */
#include "app/backend/client/ApiConnection.h"
#include "app/home/lists/HomePanels.h"
#include "app/home/lists/HomeParts.h"
#include "app/home/lists/QueltListFilter.h"
#include "app/home/lists/QueltSpaceCardArt.h"
#include "app/home/lists/QueltSuggestedRail.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/questions/QuestionCard.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "engine/interface/graphics/Masks.h"

// The ready-made spaces: their cards, what is chosen, and the question and the progress of a download.

using namespace Quelt::UI;
using namespace HomeParts;
using Factory = QueltUIFactory;

namespace {

// What cards have below their pictures. On phones, two lines of a long name keep apart from the devices.
float WorldWords() { return QueltPhoneSize::IsPhone() ? 108 : 96; }

// Builds the one card that serves as the pattern for the list and for the shelf. The identifier
// gets the labels it needs here, and it is what PrefabToLoad keeps, so whatever a card needs must
// hang on this node.
QueltSpaceIdentifier& BuildWorldCard(Node& shelf) {
  Card card = BuildCard(shelf, "World", WorldWords());
  Label& devices = IconLine(card.node, "Devices", "devices", QueltPhoneSize::IsPhone() ? 15 : 10);
  auto& identifier = card.node.Add<QueltSpaceIdentifier>([&](QueltSpaceIdentifier& made) {
    made.textName = card.title;
    made.deviceText = devices;
  });
  auto& enters = card.node.Add<RoomJoinPhoton>();
  // The click is handled by a component on the card itself, not by the panel. The button is
  // fetched from the card's node, so BuildCard must have put one there.
  card.node.Get<Button>()->clicked.Listen(&enters, &RoomJoinPhoton::onClickJoinQueltSpaceRoom);
  card.node.Add<QueltSpaceCardArt>([&](QueltSpaceCardArt& art) {
    art.cover = card.cover;
    art.placeholder = card.placeholder;
  });
  return identifier;
}

// Needs queltSpaceContent to be set already: both the count in the heading and the filter are
// given that node.
void BuildHead(Node& panel, QueltSpaceManager& screen) {
  Box& head = Head(panel);
  Heading(head, "Heading", "worlds.heading", screen.queltSpaceContent, "browse.count.one", "browse.count.many");
  TextField& search = Search(head, "worlds.search");
  screen.searchField = search;
  search.changed.Listen(&screen, &QueltSpaceManager::OnUpdateSearchField);
  search.submitted.Listen(&screen, &QueltSpaceManager::SearchNow);
  DropDown& platforms = Choice(head, "Platforms", 190);
  platforms.node().Add<QueltLocalizedChoices>([](QueltLocalizedChoices& choices) {
    choices.keys = {"spaces.platform.any", "spaces.platform.here", "spaces.platform.pc", "spaces.platform.mobile",
                    "spaces.platform.vr"};
  });
  // The filter isn't tied to the search field. Typing and submitting go to the screen, and the
  // filter applies itself when the screen raises Searched; the platform control is handed to it
  // directly.
  panel.Add<QueltListFilter>([&](QueltListFilter& filter) {
    filter.content = screen.queltSpaceContent;
    filter.platformControl = platforms;
    screen.Searched.Listen(&filter, &QueltListFilter::Apply);
  });
}

// Fills the sheet for the chosen space and shares it between two owners: the screen gets the
// picture, title and start button, while QueltSpaceDetail gets the title too, with the platforms
// and the download note. Returns the sheet's node so that the caller can make room for it.
Node& BuildDetails(Node& panel, QueltSpaceManager& screen) {
  Sheet sheet = BuildSheet(panel);
  screen.videoImage = sheet.cover;
  screen.title = sheet.title;
  Label& platforms = Factory::Text(sheet.column, "Platforms", TextRole::BodySmall);
  Label& note = Factory::Text(sheet.column, "DownloadNote", TextRole::BodySmall, "worlds.needsDownload");
  Factory::Size(Factory::Rect(sheet.column, "Spring"), -1, -1, -1, 1);
  QueltButton& start =
      Factory::Button(sheet.column, "Start", "worlds.enter", ButtonVariant::Primary, ControlSize::Large);
  Factory::FillWidth(start);
  // The button starts hidden, apart from the sheet, which is hidden as a whole below. RoomForSheet
  // is later told to follow this button's node.
  start.node().SetActive(false);
  screen.StartBTN = start;
  panel.Add<QueltSpaceDetail>([&](QueltSpaceDetail& detail) {
    detail.title = sheet.title;
    detail.platforms = platforms;
    detail.downloadNote = note.node();
  });
  sheet.close.clicked.Listen(&screen, &QueltSpaceManager::CloseDetails);
  sheet.node.SetActive(false);
  sheet.node.Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) {
    focus.first = start;
    // Escape takes the same way out as the close button, so both leave the screen in the same
    // state.
    focus.escape = {&screen, &QueltSpaceManager::CloseDetails};
  });
  return sheet.node;
}

// Makes two dialogs, the question before a download and its progress, and gives their controls to
// one downloader on the panel.
void BuildDownload(Node& panel, QueltSpaceManager& screen) {
  Box& question = BuildDialog(panel, "ConfirmDownload", "worlds.download.title");
  Label& needs = QuestionCard::Words(question, "Needs", "");
  QueltButton& decline = QuestionCard::Answer(question, "Decline", "common.cancel", ButtonVariant::Secondary);
  QueltButton& begin = QuestionCard::Answer(question, "Start", "worlds.download.start", ButtonVariant::Primary);

  Box& progress = BuildDialog(panel, "Download", "loading.downloading");
  ProgressBar& bar = ProgressBar::Add(progress, "Progress");
  // The downloader is given a slider, not the bar. Nobody can drag it; each change of its value is
  // passed on to the bar, so a share of 0.5 set on the slider reaches the bar as 0.5.
  Slider& reached = bar.node().Add<Slider>([](Slider& slider) {  // says the amount
    slider.tinted = false;
    slider.SetInteractable(false);
  });
  reached.changed.Listen(Action<float>(&bar, [&bar](float share) { bar.Set(share); }));
  Label& far = Factory::Text(progress, "Far", TextRole::BodySmall);
  far.SetEvenDigits(true);
  QueltButton& cancel = QuestionCard::Answer(progress, "Cancel", "common.cancel", ButtonVariant::Secondary);

  // BuildDialog returns the inner box, so the parent is what the screen gets as the menu. Showing
  // or hiding just the box would leave that parent as it was.
  screen.confirmDownloadMenu = *question.node().parent();
  screen.downloadMenu = *progress.node().parent();
  question.node().Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) {
    focus.first = begin;
    // Escape presses the decline button instead of hiding the dialog, so whatever listens to that
    // button hears of it. The progress dialog does the same with its cancel button.
    focus.escape = {&decline, &QueltButton::Press};
  });
  question.node().Add<QueltFormNavigation>([&](QueltFormNavigation& keys) { keys.submitButton = begin; });
  progress.node().Add<QueltHoldsFocus>().escape = {&cancel, &QueltButton::Press};
  screen.downloader = panel.Add<QueltSpaceDownloader>([&](QueltSpaceDownloader& card) {
    card.confrimDownloadMessage = needs;
    card.declineDownloadBtn = decline;
    card.startDownloadBtn = begin;
    card.downloadSlider = reached;
    card.downloadingMessage = far;
    card.cancelDownloadBtn = cancel;
  });
}

// Picks the message for a list without cards. The order matters: nothing is said before the spaces
// are ready, after a refused login or while there are cards, and a failed load is reported before
// emptiness is judged.
ListMessage::State WhyEmpty(const QueltSpaceManager& screen) {
  if (!screen.spacesReady || ApiConnection::LoginRefused() || ListMessage::HasCards(screen.queltSpaceContent.Get()))
    return ListMessage::Silent;
  if (screen.CouldNotLoad())
    return QueltSpaceCatalog::Instance().Offline() ? ListMessage::WorldsOffline : ListMessage::WorldsFailed;
  // Tells an empty catalogue from a search without results: with 8 spaces in finalSpacesList and
  // no card left, it is NothingFound; with 0 spaces, NoWorlds.
  return screen.finalSpacesList.empty() ? ListMessage::NoWorlds : ListMessage::NothingFound;
}

}  // namespace

QueltSpaceManager& BuildWorldsPanel(Node& root) {
  Node& panel = root.AddHiddenChild("WorldsPanel");
  Factory::Stretch(panel.Add<Box>());
  panel.Add<Group>();
  QueltSpaceManager& screen = panel.Add<QueltSpaceManager>();
  // The pattern lies under a hidden child, so it isn't seen as a card of the list.
  screen.PrefabToLoad = BuildWorldCard(panel.AddHiddenChild("Patterns"));
  Box& content = Factory::Rect(panel, "QueltSpace");
  Factory::Stretch(content);
  screen.queltSpaceUI = content.node().Add<Group>();
  ScrollView& list = Cards(content, "WorldsView", WorldWords());
  screen.queltSpaceContent = list.content()->node();

  // The lambda keeps a reference to the screen and runs after this function has returned, so the
  // message must not outlive the screen.
  BuildMessage(content, [&screen] { return WhyEmpty(screen); }, {&screen, &QueltSpaceManager::LoadSpaces});
  BuildHead(content, screen);
  Node& sheet = BuildDetails(content, screen);
  // Comes after the details, since it reads StartBTN. The three neighbours are looked up by name
  // and used at once, so list, head and message must exist by now under exactly these names.
  content.node().Add<RoomForSheet>([&](RoomForSheet& room) {
    room.sheet = sheet;
    room.asCard = true;
    room.follows = screen.StartBTN->node();
    for (std::string_view name : {"WorldsView", "Head", "Message"})
      room.beside.emplace_back(content.node().Child(name)->Get<Box>());
  });
  BuildDownload(panel, screen);
  return screen;
}

// Needs both panels built: it looks for the message below the spaces panel and takes the card
// pattern from the worlds panel.
void BuildShelf(TPSLoader& spaces, QueltSpaceManager& worlds) {
  auto& message = *spaces.node().Below<ListMessage>();
  Box& shelf = Factory::Rect(message, "Shelf");
  // Both anchors lie on the bottom edge, so the offsets are heights above it: from 24 to 364 makes
  // a strip 340 high over the full width.
  shelf.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({0, 24}).SetOffsetMax({0, 364});
  Label& header = Factory::Text(shelf, "Header", TextRole::Subheading, "worlds.title", "", Align::MiddleLeft);
  header.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0, 1}).SetOffsetMin({0, -28}).SetOffsetMax({0, 0});
  Box& cards = Factory::Rect(shelf, "Cards");
  cards.Fill(0, 0, 0, CardGrid::ShelfHeader);
  cards.node().Add<GridLayout>().SetSpacing({Gap, Gap});
  cards.node().Add<CardGrid>([&](CardGrid& grid) {
    // The same height as in the pattern and the main list, since the cards are made from that
    // pattern.
    grid.wordsHeight = WorldWords();
    grid.shelf = shelf;
  });
  cards.node().Add<ClipBox>();
  shelf.node().Add<QueltSuggestedRail>([&](QueltSuggestedRail& rail) {
    rail.content = cards.node();
    rail.header = header.node();
    rail.cardPrefab = worlds.PrefabToLoad;
    rail.spacesPanel = worlds.node();
    rail.lobbyPanel = spaces.node();
    rail.count = 5;
  });
  shelf.node().SetActive(false);
  // The shelf stays inactive here and is handed to the message as what may stand in its place.
  message.instead = shelf.node();
}
