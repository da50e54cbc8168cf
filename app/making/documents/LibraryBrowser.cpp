/*
 * Shows one kind of document as a page: a head, a bar of filters and a scrolling grid of cards.
 * Build reads the items through the setup's functions and creates the frame once; each filter then
 * changes a field and calls Redraw, which clears the body and fills it again from items_. Folders,
 * favourites and what belongs to the scene are kept by QueltOrganizer, whose Changed event leads
 * back to Redraw. Handlers on cards hold ids, not items, because items_ may be replaced while a
 * card stands.
 */
#include "app/making/documents/LibraryBrowser.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/LocText.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltCardFeel;
using UI::QueltStagger;

namespace {

constexpr float AfterTyping = 0.14f, Gap = 14;  // seconds, pixels
constexpr int UsageOrder = 29005;
constexpr float LeastCard = 280;  // on phones, for names in their letters

}  // namespace

LibraryBrowser::LibraryBrowser(Setup setup) : setup_(std::move(setup)) {
  QueltOrganizer::Changed->Listen(this, &LibraryBrowser::OnOrganized);
  QueltLibrary::Closed->Listen(this, &LibraryBrowser::EndSearch);
}

// Here a change in the organizer reaches the list: the star and the menu redraw nothing
// themselves. While somebody picks cards, or the page is hidden, the list stays as it is.
void LibraryBrowser::OnOrganized() {
  if (body_ && body_->node().shown() && !picking_) Redraw(false);
}

// ---- what is shown

bool LibraryBrowser::Scoped() const { return setup_.scoped && QueltOrganizer::SceneId() > 0; }

// The comparison serves both scopes: with Here chosen, those that belong to the scene pass; with
// Other chosen, those that don't. A search looks in both, and so does a library without scopes.
bool LibraryBrowser::InScope(const Item& item) const {
  return Searching() || !Scoped() || QueltOrganizer::BelongsHere(setup_.kind, item.id) == (scope_ == Scope::Here);
}

// Leaves out scope, folder and search, so that Redraw can count the items of both tabs with it.
bool LibraryBrowser::Passes(const Item& item) const {
  const bool sort = sub_.empty() || (setup_.isSub ? setup_.isSub(item, sub_) : item.sub == sub_);
  return sort && (!favouritesOnly_ || QueltOrganizer::IsFavourite(setup_.kind, item.id));
}

// The answer points into items_ and holds only until Build or Renew replaces them. Keep the id and
// ask again.
const LibraryBrowser::Item* LibraryBrowser::Find(std::string_view id) const {
  auto found = std::ranges::find(items_, id, &Item::id);
  return found == items_.end() ? nullptr : &*found;
}

// Filters first, then sorts, then brings favourites to the front. Each step is stable, so the
// order within the favourites and within the rest survives: A, B, C, D by name, with B and D as
// favourites, becomes B, D, A, C. Any other sort than Used and Name keeps the order in which the
// setup gave the items. The result holds copies, which outlive a change of items_.
std::vector<LibraryBrowser::Item> LibraryBrowser::Shown() const {
  struct Placed {
    const Item* item;
    bool favourite;
    int64_t used;
  };
  std::vector<Placed> placed;
  // A search and the favourites reach across folders. Otherwise an item must lie in the open
  // folder; at the top, where folder_ is empty, these are the ones nobody has filed.
  const bool inFolder = !Searching() && !favouritesOnly_ && UsesFolders();
  for (const Item& item : items_) {
    if (!InScope(item) || !Passes(item)) continue;
    const std::string folder = QueltOrganizer::FolderOf(setup_.kind, item.id);
    if (inFolder && folder != folder_) continue;
    // A folder's name counts as well, so searching for it finds what lies in it.
    if (Searching() && !CreatorUI::Finds(item.name, search_) && !CreatorUI::Finds(folder, search_)) continue;
    placed.push_back(
        {&item, QueltOrganizer::IsFavourite(setup_.kind, item.id), QueltOrganizer::LastUsed(setup_.kind, item.id)});
  }
  if (sort_ == Sort::Used) std::ranges::stable_sort(placed, std::greater(), &Placed::used);
  if (sort_ == Sort::Name)
    std::ranges::stable_sort(
        placed, [](const Placed& a, const Placed& b) { return Text::Order(a.item->name, b.item->name) < 0; });
  std::ranges::stable_partition(placed, &Placed::favourite);
  std::vector<Item> shown;
  for (const Placed& one : placed) shown.push_back(*one.item);
  return shown;
}

// ---- the page

void LibraryBrowser::Build(Node& page) {
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  // Changes the setup itself, but building again adds nothing: a cell of 240 becomes 280 and stays
  // so, one of 300 is left alone.
  if (isPhone) setup_.cell.x = std::max(setup_.cell.x, LeastCard);
  Box& head = CreatorUI::Row(page, "Head", 12, 48);
  if (isPhone)
    CreatorUI::Spring(head);  // the sections beside it say what this is
  else
    Factory::Size(CreatorUI::Label(head, setup_.titleKey, TextRole::Title), -1, 48, 1);
  if (setup_.head) setup_.head(head);
  if (!setup_.newKey.empty())
    CreatorUI::Button(head, setup_.newKey, ButtonVariant::Primary, setup_.newIcon, setup_.make, ControlSize::Medium,
                      setup_.newTipKey);
  if (isPhone) QueltLibrary::CloseGap(head);
  items_ = setup_.items();
  // Only a list with nothing in it ends here, as offline or as still loading. If some items are
  // there although reading isn't done, the page is built and SayWhatIsMissing tells of the rest.
  if (!setup_.read() && items_.empty()) {
    if (setup_.failing())
      CreatorUI::EmptyState(page, "cloud_off", "list.offline.title", "list.offline.line");
    else
      CreatorUI::Hint(page, setup_.loadingKey);
    return;
  }
  if (items_.empty()) return EmptyLibrary(page);
  // Decided once, by the first build that has items; later builds keep what somebody chose. Reveal
  // sets the same flag, so that its scope isn't replaced here. Where nothing belongs to the open
  // scene, the page starts with the other documents instead of an empty list.
  if (!std::exchange(scopeChosen_, true)) {
    Adopt();
    const bool any = std::ranges::any_of(
        items_, [&](const Item& item) { return QueltOrganizer::BelongsHere(setup_.kind, item.id); });
    scope_ = Scoped() && !any ? Scope::Other : Scope::Here;
  }
  if (!isPhone) Bar(page);
  CreatorUI::List list = CreatorUI::Scroll(page, "List");
  Factory::Size(list.view, -1, -1, 1, 1);
  scroll_ = list.view;
  body_ = list.content;
  Factory::Column(list.content, 18, {0, 0, 2, 12});
  if (isPhone) {  // so low a screen has room for one row above the cards: the rest scrolls away with them
    Bar(list.content);
    // The body moves into a column of its own, because Redraw clears all of the body and would
    // take the bar with it.
    body_ = CreatorUI::Column(list.content, "Found", 18);
  }
  PickBar(page);
  // Redraw overwrites lastView_, so the view of the build before is copied first. The old place in
  // the list is restored only if the same view is shown again. The listener comes last, so that
  // the scrolling done while building isn't noted as somebody's own.
  const std::string before = lastView_;
  const Vector2 left = left_;
  Redraw(true);
  if (before == lastView_ && left != Vector2()) PageRefill::ScrollBack(*scroll_, left);
  scroll_->changed.Listen(this, [this](Vector2) { left_ = scroll_->content()->anchoredPosition(); });
}

// Refreshes the list without building the page anew. False means that this can't be done, as there
// is no list yet or there are no items now; items_ then stays as it was, and the caller has to
// build the page.
bool LibraryBrowser::Renew() {
  std::vector<Item> items = setup_.items();
  if (!body_ || items.empty()) return false;
  items_ = std::move(items);
  Redraw(false);
  return true;
}

// Only sets what the next Build shows, and draws nothing. All filters that could hide the document
// are taken back, its scope and folder are opened, and the kept scroll position is dropped.
void LibraryBrowser::Reveal(const std::string& id) {
  scopeChosen_ = true;
  scope_ = !Scoped() || QueltOrganizer::BelongsHere(setup_.kind, id) ? Scope::Here : Scope::Other;
  folder_ = UsesFolders() ? QueltOrganizer::FolderOf(setup_.kind, id) : "";
  search_.clear();
  sub_.clear();
  favouritesOnly_ = false;
  left_ = {};
}

void LibraryBrowser::EmptyLibrary(Node& page) {
  Box& card = CreatorUI::Card(page, "Empty", ColorRole::SurfaceSunken, 16, 40, 12);
  Factory::Size(card, -1, 360, 1);
  card.node().Get<ColumnLayout>()->SetExpand(false, false).SetAlign(Align::MiddleCenter);
  LitStage::Sign(card, setup_.emptyIcon);
  CreatorUI::Label(card, setup_.emptyTitleKey, TextRole::Subheading).SetAlign(AlignX::Center, AlignY::Middle);
  Label& hint = CreatorUI::Label(card, setup_.emptyHintKey, TextRole::BodySmall, ColorRole::TextSecondary);
  hint.SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Size(hint, 560, 44);
  if (!setup_.newKey.empty())
    CreatorUI::Button(card, setup_.newKey, ButtonVariant::Secondary, setup_.newIcon, setup_.make);
}

// Documents that the open scene uses, and nobody has filed yet, go into the scene's folder.
void LibraryBrowser::Adopt() {
  const std::string scene = QueltOrganizer::SceneName();
  if (scene.empty()) return;
  for (const Item& item : items_) {
    // Three kinds are left alone: what has a folder already, what was seen in this scene before,
    // and what doesn't belong to it. The second keeps a document that was taken out of the scene's
    // folder from being filed there again.
    if (!QueltOrganizer::FolderOf(setup_.kind, item.id).empty() || QueltOrganizer::WasSeenHere(setup_.kind, item.id) ||
        !QueltOrganizer::BelongsHere(setup_.kind, item.id))
      continue;
    QueltOrganizer::Move(setup_.kind, item.id, scene);
    QueltOrganizer::UsedHere(setup_.kind, item.id);
  }
}

void LibraryBrowser::Bar(Node& page) {
  const bool phone = UI::QueltPhoneSize::IsPhone();
  Box& bar = CreatorUI::Row(page, "Bar", 8, 40, Scoped() ? Align::MiddleLeft : Align::MiddleRight);
  if (Scoped()) {
    // The tabs start without words, since Redraw writes them together with their counts. Choosing
    // one ends the search first, because a search covers both scopes and the choice would change
    // nothing.
    const auto tabs = CreatorUI::Choice(bar, "Scope", {"", ""}, static_cast<int>(scope_), {this, [this](int scope) {
                                                                                             EndSearch();
                                                                                             folder_.clear();
                                                                                             scope_ = Scope(scope);
                                                                                             Redraw(true);
                                                                                           }});
    // tabs_ is filled only for a library with scopes; Redraw takes an empty entry as the sign that
    // there is nothing to count or light.
    std::ranges::copy(tabs, tabs_);
    Factory::Size(*tabs.front()->node().parent(), -1, -1, 0).SetMinWidth(250);  // else as wide as its words
    CreatorUI::Spring(bar);
  }
  TextField& search = CreatorUI::Field(bar, "list.search", search_, {}, phone ? 220 : 250);
  ShowItSearches(search);
  Factory::Size(CreatorUI::FieldBoxOf(search)).SetMinWidth(150);  // it gives way before the buttons are cut
  search.changed.Listen(this, &LibraryBrowser::Search);
  searchField_ = search;
  if (!setup_.subs.empty()) {
    std::vector<std::string> choices{QueltLoc::Get("list.kind.all")};
    for (const std::string& sub : setup_.subs) choices.push_back(QueltLoc::Get(setup_.subKey + sub));
    // If sub_ is empty or no longer offered, the search ends at subs.size(), and the filter falls
    // back to all.
    const size_t chosen = static_cast<size_t>(std::ranges::find(setup_.subs, sub_) - setup_.subs.begin());
    if (chosen == setup_.subs.size()) sub_.clear();
    // Entry 0 stands for all kinds, so entries run one ahead of subs: the second sub is entry 3 -
    // 1 = 2, and the handler subtracts one to get back to index 1.
    CreatorUI::Dropdown(bar, choices, sub_.empty() ? 0 : static_cast<int>(chosen) + 1,
                        {this,
                         [this](int entry) {
                           sub_ = entry > 0 ? setup_.subs[static_cast<size_t>(entry - 1)] : "";
                           Redraw(true);
                         }},
                        170);
  }
  CreatorUI::Dropdown(
      bar, {QueltLoc::Get("list.sort.edited"), QueltLoc::Get("list.sort.used"), QueltLoc::Get("list.sort.name")},
      static_cast<int>(sort_),
      {this,
       [this](int entry) {
         sort_ = static_cast<Sort>(entry);
         Redraw(true);
       }},
      phone ? 236 : 210);
  QueltButton& favourites = CreatorUI::IconButton(bar, "Favourites", favouritesOnly_ ? "star_fill" : "star",
                                                  "list.favourites.tip", {this, [this] {
                                                                            favouritesOnly_ = !favouritesOnly_;
                                                                            Redraw(true);
                                                                          }});
  favouritesButton_ = favourites;
  QueltButton& folder = CreatorUI::IconButton(bar, "NewFolder", "create_new_folder", "list.folder.new",
                                              {this, [this] { AskFolder(""); }});
  QueltButton& pick =
      CreatorUI::IconButton(bar, "Select", "checklist", "list.pick.tip", {this, [this] { SetPicking(!picking_); }});
  pickButton_ = pick;
  if (!phone) {  // there is no room
    UI::BarWord::AddToTop(favourites, "list.favourites.word");
    UI::BarWord::AddToTop(folder, "list.folder.new");
    UI::BarWord::AddToTop(pick, "list.pick.word");
  }
  // Shows the state at the time of building, as the bar may be made anew while picking goes on.
  pick.SetSelected(picking_ && !phone);  // there, the row above says it
}

void LibraryBrowser::Search(const std::string& typed) {
  search_ = Text::Trim(typed);
  RedrawSoon().Forget();
}

// Raising typed_ makes a redraw that is still waiting in RedrawSoon lapse. Nothing is redrawn
// here; a caller that needs it does so afterwards, as the scope tabs do.
void LibraryBrowser::EndSearch() {
  ++typed_;
  search_.clear();
  if (searchField_) searchField_->SetQuietly("");
}

Task<> LibraryBrowser::RedrawSoon() {
  // Each call takes a number of its own, and after the pause only the latest finds it unchanged.
  // Three letters typed quickly start three waits, of which the third alone redraws.
  const int typed = ++typed_;
  co_await RealSeconds(AfterTyping);
  if (typed != typed_ || !scroll_) co_return;
  scroll_->SetPosition({0, 1});  // what fits best stands there
  Redraw(false);
}

// ---- the list

void LibraryBrowser::Redraw(bool animate) {
  if (!body_) return;
  // All that makes another view, in one text. The search isn't part of it: typing keeps the view,
  // and RedrawSoon brings the list to its top by itself.
  const std::string view = std::to_string(static_cast<int>(scope_)) + "|" + folder_ + "|" + sub_ + "|" +
                           std::to_string(favouritesOnly_) + "|" + std::to_string(static_cast<int>(sort_));
  const bool moved = std::exchange(lastView_, view) != view;
  // Read before the body is cleared, while the content still has its old height.
  const Vector2 scrolled = scroll_->content()->anchoredPosition();
  CreatorUI::Clear(*body_);
  favouritesButton_->ShowPicture(favouritesOnly_ ? "star_fill" : "star");
  favouritesButton_->SetSelected(favouritesOnly_);
  int counts[2] = {0, 0};
  for (const Item& item : items_) {
    // The negation gives the index: what belongs to the scene counts in slot 0, the rest in slot
    // 1. Of five items with two in the scene, the counts are 2 and 3. Folder and search don't
    // change them.
    if (tabs_[0] && Passes(item)) ++counts[!QueltOrganizer::BelongsHere(setup_.kind, item.id)];
  }
  // The fuller scope decides, so that the filters don't come and go as one switches between the
  // tabs.
  OfferFilters(tabs_[0] ? static_cast<size_t>(std::max(counts[0], counts[1])) : items_.size());
  for (int scope = 0; scope < 2; ++scope) {
    if (!tabs_[scope]) continue;
    const char* words = Scope(scope) == Scope::Here ? "list.scope.here" : "list.scope.other";
    tabs_[scope]->label->SetText(QueltLoc::Get(words) + "  " + std::to_string(counts[scope]));
    // During a search neither tab is lit, because the results come from both.
    tabs_[scope]->SetSelected(!Searching() && scope_ == static_cast<Scope>(scope));
  }
  if (pickCount_) pickCount_->SetText(QueltLoc::Get("list.pick.count", {static_cast<int64_t>(picked_.size())}));

  SayWhatIsMissing();
  std::vector<Item> shown = Shown();
  const bool atTop = folder_.empty() || Searching();
  if (UsesFolders() && !atTop) Breadcrumb();
  // Folders() stands last, so that it runs only where folders are to be seen: at the top and not
  // among favourites. Its answer keeps Nothing() away when there are folders but no loose cards.
  const bool folders = UsesFolders() && folder_.empty() && !favouritesOnly_ && Folders();
  if (!shown.empty()) {
    // The grid builds cards in later frames, long after this method has returned, so its function
    // owns a copy of the shown items and holds the browser by a Ref.
    LazyGrid& grid = LazyGrid::Build(*body_, "Cards", *scroll_, setup_.cell, Gap, shown.size(),
                                     [browser = Ref<LibraryBrowser>(this), shown](Node& place, size_t item) -> Box& {
                                       return browser->Card(place, shown[item]);
                                     });
    if (moved || animate) UI::QueltMotion::FadeIn(&grid.node().Need<Group>());
  } else if (!folders) {
    Nothing();
  }
  // The layout is settled at once, so that the new content has its height before the scroll
  // position is set. Another view starts at the top; the same view stays where it was.
  Layout::Rebuild(*scroll_->content());
  scroll_->content()->SetAnchoredPosition(moved ? Vector2() : scrolled);
  Node* tiles = body_->node().Child("Folders");
  if (tiles && (moved || animate)) QueltStagger::Play(tiles, 8, 0.018f);
}

// Favourites among a few things are seen by their stars.
void LibraryBrowser::OfferFilters(size_t listed) {
  CreatorUI::OfferSearch(*searchField_, listed);
  // A filter in use stays in sight even when the list is short, or nobody could turn it off again.
  const bool offered = CreatorUI::IsLong(listed) || !sub_.empty() || favouritesOnly_;
  favouritesButton_->node().SetActive(offered);
  // Takes in each dropdown of the bar, found through the parent that it shares with the favourites
  // button.
  for (DropDown* filter : favouritesButton_->node().parent()->AllBelow<DropDown>()) filter->node().SetActive(offered);
}

// Else a list that isn't whole looks as if the rest were gone.
void LibraryBrowser::SayWhatIsMissing() {
  // Silent only when all was read and nothing fails. If reading fails, that is told rather than
  // that it is loading.
  if (!setup_.failing() && setup_.read()) return;
  Box& row = CreatorUI::Row(*body_, "Missing", 8);
  if (setup_.failing()) CreatorUI::Icon(row, "cloud_off", 20, ColorRole::Warning);
  CreatorUI::Label(row, setup_.failing() ? "list.offline.some" : setup_.loadingKey, TextRole::BodySmall,
                   ColorRole::TextSecondary);
}

void LibraryBrowser::Nothing() {
  Box& card = CreatorUI::Card(*body_, "Nothing", ColorRole::SurfaceSunken, 16, 28, 10);
  Factory::Size(card, -1, 220, 1);
  card.node().Get<ColumnLayout>()->SetExpand(false, false).SetAlign(Align::MiddleCenter);
  LitStage::Sign(card, Searching() ? "search_off" : setup_.emptyIcon, 52);
  // The first reason that holds is named. The search comes first because it overrides folder,
  // favourites and scope; then the favourites, which override the folder.
  const char* key = Searching()                           ? "list.none.search"
                    : favouritesOnly_                     ? "list.none.favourites"
                    : !folder_.empty()                    ? "list.none.folder"
                    : scope_ == Scope::Other || !Scoped() ? "list.none.other"
                                                          : "list.none.here";
  CreatorUI::Label(card, key, TextRole::Body, ColorRole::TextSecondary).SetAlign(AlignX::Center, AlignY::Middle);
  // The two ways out make sense only where the scene's own scope is empty, not where a search, the
  // favourites or a folder leave nothing.
  if (!Scoped() || Searching() || favouritesOnly_ || !folder_.empty() || scope_ != Scope::Here) return;
  Box& actions = CreatorUI::Row(card, "Actions", 10, 40, Align::MiddleCenter);
  CreatorUI::Button(actions, setup_.newKey, ButtonVariant::Secondary, "add", setup_.make, ControlSize::Small);
  CreatorUI::Button(actions, "list.scope.see.other", ButtonVariant::Secondary, "",
                    {this,
                     [this] {
                       scope_ = Scope::Other;
                       Redraw(true);
                     }},
                    ControlSize::Small);
}

// ---- cards

namespace {
// It lies on bright pictures: a disc of its own keeps it in sight.
void AddPickMark(Node& card, bool picked) {
  const Color ground = picked ? CreatorUI::C(ColorRole::Accent) : Color{1, 1, 1, 0.85f};
  Image& disc = CreatorUI::Dot(card, ground, 26);
  // The mark takes no presses, so that they reach the card, whose click toggles the pick.
  disc.pointerTarget = false;
  CreatorUI::Loose(disc);
  disc.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-12, -12});
  Image& sign = CreatorUI::Icon(disc, picked ? "check" : "radio_button_unchecked", picked ? 18 : 26);
  sign.SetColor(picked ? CreatorUI::C(ColorRole::TextOnAccent) : LitStage::Ink);
  sign.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
}
}  // namespace

// The setup draws the card itself; the browser then takes over its click and lays the pick mark or
// the small plate with star and menu on top. What the handlers need is captured as an id, since
// the item may be gone when they run.
Box& LibraryBrowser::Card(Node& place, const Item& item) {
  const std::string& id = item.id;
  Box& card = setup_.card(place, id);
  const bool picked = picked_.contains(id), favourite = QueltOrganizer::IsFavourite(setup_.kind, id);
  ::Button& button = card.node().Need<::Button>();
  button.tinted = false;
  button.target = card.node().Get<Image>();
  // Listeners that the card brought along are removed, or they would run beside the one below,
  // even while picking.
  button.clicked.Clear();
  button.clicked.Listen(this, [this, id] {
    if (picking_) return TogglePick(id);
    QueltOrganizer::MarkOpened(setup_.kind, id);
    setup_.open(id);
  });
  if (picking_) {
    AddPickMark(card, picked);
    if (picked) ShowChosen(card);
  }
  // It lies on bright pictures. In the card's own colour, it is a corner that these leave free, not one more plate.
  Image& plate = Factory::Panel(card, "Quiet", GroundOf(card), 10);
  plate.pointerTarget = false;
  // While picking, the plate is not drawn and gets no buttons, so a press anywhere on the card
  // picks it.
  plate.SetEnabled(!picking_);
  Box& quiet = plate.box();
  CreatorUI::Loose(quiet);
  constexpr float High = 36, Marked = 28;
  const bool forFingers = DeviceManager::IsMobile();  // they would press one of two buttons for the other
  // For fingers the plate holds one button, and beside it a plain star for favourites. If finger
  // comes to 44, it is 44 wide, or 44 + 28 = 72 with the star.
  const float finger = UI::QueltFingerSize::Apart(card, High),
              wide = !forFingers ? 76 : finger + (favourite && !picking_ ? Marked : 0);
  quiet.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({wide, High}).SetAnchoredPosition({-6, -6});
  Factory::Row(quiet, 2, {forFingers ? 10.0f : 0, 0, 0, 0}, forFingers ? Align::MiddleLeft : Align::MiddleRight);
  Group& group = quiet.node().Add<Group>();
  const auto openMenu = [this, id](Vector2 at) {
    // Looked up when the menu opens: if the document has left the list by then, no menu appears.
    if (const Item* item = Find(id)) QueltContextMenu::Open(at, CardMenu(*item));
  };
  if (!picking_ && forFingers && favourite) CreatorUI::Icon(quiet, "star_fill", 22, ColorRole::TextPrimary);
  if (!picking_ && !forFingers) {
    QueltButton& star = CreatorUI::IconButton(quiet, "Star", favourite ? "star_fill" : "star", "list.favourite.tip", {},
                                              ControlSize::Small);
    star.clicked.Listen(this, [this, id, star = Ref<Node>(star.node())] {
      UI::QueltMotion::Pop(star.Get(), 0.3f);
      // Asks for the state at the time of the click; the value from when the card was built may be
      // out of date.
      QueltOrganizer::SetFavourite(setup_.kind, id, !QueltOrganizer::IsFavourite(setup_.kind, id));
    });
  }
  if (!picking_) {
    QueltButton& more = CreatorUI::IconButton(quiet, "More", "more_horiz", "list.more.tip",
                                              {this, [openMenu] { openMenu(Pointer()); }}, ControlSize::Small);
    if (forFingers) {  // they reach around the plate, over the card's edge
      Box& reach = *more.node().Get<Box>();
      CreatorUI::Loose(reach);
      reach.SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetSize({finger, finger}).SetAnchoredPosition({});
    }
  }
  QueltCardFeel& feel = QueltCardFeel::On(card, card.node().Get<Image>(), &group);
  feel.keepQuiet = favourite && !picking_;
  feel.menu = {this, openMenu};
  feel.Settle();
  return card;
}

// Made anew for each opening, so its entries show the present state. The setup's own entries stand
// between those for opening and those for filing; duplicating and deleting need both the setup's
// function and the item's permission.
LibraryBrowser::Menu LibraryBrowser::CardMenu(const Item& item) {
  using Entry = QueltContextMenu::Item;
  const std::string& id = item.id;
  Menu menu{Entry::Keyed("common.open", "open_in_new", {this, [this, id] {
                                                          QueltOrganizer::MarkOpened(setup_.kind, id);
                                                          setup_.open(id);
                                                        }})};
  // Cards for fingers show the star only as a mark, so the switch for it is here.
  if (DeviceManager::IsMobile()) {
    const bool favourite = QueltOrganizer::IsFavourite(setup_.kind, id);
    menu.push_back(
        Entry::Keyed("list.favourite.tip", favourite ? "star_fill" : "star",
                     {this, [this, id, favourite] { QueltOrganizer::SetFavourite(setup_.kind, id, !favourite); }}));
  }
  if (setup_.menu) std::ranges::move(setup_.menu(id), std::back_inserter(menu));
  if (item.canDelete) {
    menu.push_back(Entry::Keyed("list.usedIn", "link", {this, [this, id, name = item.name] {
                                                          ShowUsage(setup_.kind, id, name, setup_.use).Forget();
                                                        }}));
  }
  menu.push_back(Entry::Sub("list.move", "drive_file_move", MoveRows({id})));
  if (setup_.duplicate && item.canDuplicate)
    menu.push_back(Entry::Keyed("list.duplicate", "library_add", {this, [this, id] { setup_.duplicate(id); }}));
  if (setup_.erase && item.canDelete) {
    menu.push_back(Entry::Line());
    menu.push_back(Entry::Keyed("common.delete", "delete", {this, [this, id] { DeleteOne(id).Forget(); }}, true));
  }
  return menu;
}

// ---- where one is used

Task<> LibraryBrowser::ShowUsage(std::string kind, std::string id, std::string name,
                                 Action<const std::string&> useHere) {
  // Holds the one window of this sort; asking about another document puts a new one in its place.
  static PerRun<Own<CreatorModal>> open;
  Own<CreatorModal> modal = CreatorUI::MakeModal("QueltUsedIn", "list.usedIn", 520, 0, true, UsageOrder);
  open = modal;
  const Action<> close([] { open = nullptr; });
  modal->Kicker(name);
  modal->Closing.Listen(close);
  CreatorUI::Hint(*modal->body, "common.loading");
  CreatorUI::Spring(*modal->footer);
  CloseButton(*modal->footer, close);
  modal->Show(true);
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Insist("Library/usage/" + kind + "/" + id);
  // During the request the window may have been closed, or replaced by a later call. The reply
  // then belongs to nothing on screen and is dropped.
  if (*open != modal) co_return;
  CreatorUI::Clear(*modal->body);
  // A successful reply without a filled list means that nothing uses the document; a failed one
  // says so instead. The button below follows only in the first case, and only in edit mode with a
  // way to use the document.
  if (!reply.ok || !reply.data.is_array() || reply.data.empty()) {
    CreatorUI::Hint(*modal->body, reply.ok ? "list.usedIn.none" : "list.usedIn.failed");
    if (!reply.ok || !useHere || !EditMode::IsOn()) co_return;
    CreatorUI::Button(*modal->body, "list.usedIn.use", ButtonVariant::Secondary, "add", Action<>([useHere, id] {
      // The window and the library are closed before the document is put to use. The function has
      // its own copies of useHere and id, because this task is over by the time somebody presses.
      open = nullptr;
      QueltLibrary::Close();
      useHere(id);
    }));
    co_return;
  }
  for (const Json& use : reply.data) {
    Box& row = CreatorUI::Row(*modal->body, "Use", 10, 34);
    CreatorUI::Icon(row, TextOf(use, "kind") == "scene" ? "landscape" : "link", 20, ColorRole::Accent);
    // A use without a title is listed by its id, so that no row is blank.
    const std::string title = Record::Read<LocText>(PartOf(use, "title")).OrDefault().Get();
    Label& words = CreatorUI::Words(row, title.empty() ? TextOf(use, "id") : title);
    words.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(words, 10, 28, 1);
  }
}

}  // namespace Quelt::Creator
