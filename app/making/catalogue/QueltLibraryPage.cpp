/*
 * Runs one page of the library: a search field, a shelf of cards and, for a family, a rail of
 * categories. Opening the page loads the list if it is missing or too old, and Done passes the
 * result on to Categories and Refill. What is shown follows from typed_ and category_: each change
 * to them ends in Refill, which rebuilds showing_ and tells the shelf how many cards to draw. The
 * rail rows are built in Categories; Fold and Highlight afterwards just change how they look and
 * which are seen. A page without a family shows the environments and has no rail.
 */
#include "app/making/catalogue/QueltLibraryPage.h"

#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/catalogue/ModelUpload.h"
#include "app/making/catalogue/QueltMediaCard.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/panels/AlikeWords.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;
using Quelt::Creator::CreatorShelf, Quelt::Creator::CreatorUI;

namespace {

// Key takes the family's number as an index into this, so the order has to follow Library::Family.
constexpr std::string_view Families[] = {"library", "sounds", "music", "panoramas"};

// Lights up under the pointer, and says when it is pressed.
class RailRow final : public Component, public EnterHandler, public ExitHandler {
 public:
  Action<> changed;
  bool hovered = false;
  void OnPointerEnter(PointerEvent&) override { Hover(true); }
  void OnPointerExit(PointerEvent&) override { Hover(false); }
  // A row that is hidden under the pointer might get no exit event and would come back lit.
  void OnDisable() override { hovered = false; }

 private:
  void Hover(bool on) {
    hovered = on;
    changed();
  }
};

}  // namespace

QueltLibraryPage& QueltLibraryPage::Make(Node& page, std::optional<Library::Family> family) {
  auto& made = page.Add<QueltLibraryPage>([&](QueltLibraryPage& page) { page.family_ = family; });
  if (family == Library::Family::Models) Models = made;
  made.Build();
  // Starts the first reading: before Build has made the shelf, OnEnable returns without doing
  // anything.
  made.OnEnable();
  return made;
}

// The environments and the Models family use the prefix "models.", the other families "library.".
// Without a family, "head" becomes "models.head.environments".
std::string QueltLibraryPage::Key(std::string_view part) const {
  const std::string name(family_ ? Families[static_cast<size_t>(*family_)] : "environments");
  const bool older = !family_ || *family_ == Library::Family::Models;
  return (older ? "models." : "library.") + std::string(part) + "." + name;
}

// An empty optional means that nothing has been read yet; a list without items means that the
// library is empty.
const std::optional<QueltLibraryPage::Library::Items>& QueltLibraryPage::All() const {
  return family_ ? Library::Of(*family_).All() : Library::Environments();
}

// ---- building

void QueltLibraryPage::Build() {
  const float side = QueltModelBrowser::Side();
  Factory::Column(*this, 14, {side, side, 20, 24});
  BuildHead();
  BuildBody();
  QueltLoc::Changed().Listen(this, [this] {
    // Forces a new reading for the new language. A hidden page does it when it is next enabled.
    asked_ = false;
    if (ActiveAndEnabled()) OnEnable();
  });
}

void QueltLibraryPage::BuildHead() {
  Box& head = CreatorUI::Row(*this, "Head", 12, 64);
  Box& titles = CreatorUI::Column(head, "Titles", 2);
  Label& title = Factory::Text(titles, "Title", TextRole::Subheading, Key("head"), "", Align::MiddleLeft);
  title.SetWrap(false);
  Label& lead = Factory::Text(titles, "Lead", TextRole::BodySmall, Key("lead"), "", Align::MiddleLeft);
  lead.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  for (Label* line : {&title, &lead}) Factory::Size(*line, 0, -1, 1);
  search_ = QueltCatalogueSearch::Box(head, 1, Key("search"), {this, &QueltLibraryPage::Typed});
  if (family_ && *family_ == Library::Family::Models)
    Cards::Button(head, "Share", "models.upload", "upload", ButtonVariant::Secondary, 1, 44, 15)
        .clicked.Listen(this, [this] { ModelUpload::Open({this, [this] { Load(true); }}); });
}

void QueltLibraryPage::BuildBody() {
  const QueltTheme& theme = *QueltThemes::Current();
  Box& body = Factory::Rect(*this, "Body");
  Factory::Row(body, 16, {}, Align::UpperLeft).SetExpand(false, true);
  Factory::Size(body, -1, 0, 1, 1);
  // For the environments rail_ stays empty, which Categories and ShowAll test before they touch
  // the rows.
  if (family_) {
    CreatorUI::List list = CreatorUI::Scroll(body, "Categories");
    Factory::Column(*list.content.node().Get<Box>(), 4, {10, 10, 10, 10});
    Factory::Size(list.view, DeviceManager::IsMobile() ? (QueltPhoneSize::IsPhone() ? 300 : 270) : RailWidth, -1, 0, 1);
    Image& tray = Cards::Fill(list.view, "Tray", theme.palette.surfaceSunken, theme.metrics.radiusLarge, 1);
    Factory::Stretch(tray.box());
    tray.node().SetIndex(0);
    DestroyNow(*list.view.node().Get<BarInMargin>());        // its bar would touch the cards beside it
    Box& bar = *list.view.verticalBar()->node().Get<Box>();  // clear of the tray's round corners
    constexpr float FromEdge = 8;
    bar.SetAnchoredPosition({-FromEdge, -FromEdge}).SetSizeDelta(bar.sizeDelta() - Vector2{0, 2 * FromEdge});
    if (Node* more = list.view.node().Child("MoreBelow"))
      more->Get<Box>()->SetAnchoredPosition(more->Get<Box>()->anchoredPosition() - Vector2{FromEdge, 0});
    rail_ = list.content;
    railView_ = list.view.node();
  }
  // The shelf asks for a cell by its number and the second callback looks it up in showing_. So a
  // change to showing_ has to be followed by a call of Show with the new size.
  shelf_ = CreatorShelf::Build(
      body, "ObjectsSroll",
      {.size = {Cards::CellWidth, Cards::CellHeight},
       .columns = 0,
       .between = 16,
       .margin = 0,
       .growth = Cards::Growth()},
      [whole = !family_ || *family_ == Library::Family::Models](Node& shelf) -> Node& {
        return QueltMediaCard::Build(shelf, whole);
      },
      [this](Node& cell, size_t item) { cell.Get<QueltMediaCard>()->Show(showing_[item]); });
  Factory::Size(*shelf_, 0, -1, 1, 1);
  shelf_->node().Add<BarInMargin>();

  // The notice has one button for two cases: with a list it clears the filters, without one it
  // reads again.
  notice_ = Quelt::Creator::NothingHere::Build(shelf_->node(), {this, [this] { All() ? ShowAll() : Load(true); }});
}

// ---- reading

void QueltLibraryPage::OnEnable() {
  if (!shelf_) return;
  if (!asked_ || !All() || Clock::RealTime() - readAt_ > Library::KeepSeconds) Load(false);
}

void QueltLibraryPage::Load(bool again) {
  asked_ = true;
  // With a list from before, that one stays on show during the reading.
  if (!All()) notice_->Say("", {}, {"models.library.loading"});
  const Library::Answer done{this, &QueltLibraryPage::Done};
  if (family_)
    Library::Of(*family_).Load(done, again);
  else
    Library::LoadEnvironments(done);
}

void QueltLibraryPage::Done(const std::string& problem) {
  // Goes by the list and not by problem: when a later reading fails, the earlier list stays in
  // use.
  if (!All()) {
    Log::Warning("[QueltLibraryPage] The library could not be read: " + problem);
    notice_->Say("cloud_off", {"models.library.failed"});
    return notice_->Offer("common.retry", "refresh");
  }
  // A failed reading leaves the time as it was, so a list that is too old is asked for again when
  // the page is next enabled.
  if (problem.empty()) readAt_ = Clock::RealTime();
  if (family_ && !category_.empty() && !Library::Of(*family_).Find(category_))
    category_.clear();  // nothing is left there
  Categories();
  Refill();
}

// ---- categories

void QueltLibraryPage::Categories() {
  if (!rail_) return;
  CreatorUI::Clear(*rail_);
  railItems_.clear();
  const Library::Store& store = Library::Of(*family_);
  // The first row has an empty id and stands for everything; category_ is empty when it is chosen.
  AddCategory("", "", static_cast<int>(All()->size()), nullptr);
  for (const Library::Category* category : store.Categories())
    AddCategory(category->id, category->name, category->count, category);
  Unfold(store.Find(category_));
  Fold();
  Highlight();
}

void QueltLibraryPage::AddCategory(const std::string& id, const std::string& name, int count,
                                   const Library::Category* node) {
  const int depth = node ? node->depth : 0;
  Image& back = Cards::Fill(*rail_, "Category", {0, 0, 0, 0}, QueltThemes::Current()->metrics.radiusMedium, 1);
  back.pointerTarget = true;
  Factory::Row(back, 6, {static_cast<float>(depth) * IndentStep + 8, 14, 0, 0});
  Factory::Size(back, -1, depth ? 42 : 48, 1);
  Image& arrow = QueltIconSprites::Make(back, "Arrow", "chevron_right", ArrowSize, {1, 1, 1, 1});
  if (node && !node->children.empty()) {
    Image& around = Factory::Rect(arrow, "Around").node().Add<Image>();  // a finger needs more than the arrow
    const float side = QueltFingerSize::Apart(*rail_, ArrowSize);
    around.SetColor({0, 0, 0, 0});
    around.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({side, side});
    around.node()
        .Add<Button>([](Button& made) { made.tinted = made.forKeys = false; })
        .clicked.Listen(Action<>(this, [this, id] { Toggle(id); }));
    QueltTooltipTarget::Explain(&around, "models.category.unfold");
  } else {
    // Only the image is turned off, not its node, so that names with and without an arrow stay in
    // line.
    arrow.SetEnabled(false);
  }
  Label& words = Factory::Text(back, "Name", TextRole::Body, node ? "" : "models.filter.all", name, Align::MiddleLeft);
  words.SetTags(false).SetWrap(QueltPhoneSize::IsPhone()).SetMaxLines(2).SetOverflow(Overflow::Ellipsis);
  Cards::Words(words, depth ? 15 : 16, 1);
  Factory::Size(words, 0, -1, 1);
  Label& tally = Factory::Text(back, "Count", TextRole::BodySmall, "", std::to_string(count), Align::MiddleRight);
  Cards::Words(tally, 14, 1).SetWrap(false);
  back.node().Add<Button>([](Button& made) { made.tinted = false; }).clicked.Listen(Action<>(this, [this, id] {
    Picked(id);
  }));
  back.node().Add<RailRow>([&](RailRow& row) { row.changed = {this, &QueltLibraryPage::Highlight}; });
  railItems_.push_back({id, back, arrow, words, tally});
}

// A row is seen when every category above it is unfolded. If A holds B and B holds C, folding A
// hides both; C is back as soon as A opens, since B is still in unfolded.
void QueltLibraryPage::Fold() {
  for (const RailItem& item : railItems_) {
    const Library::Category* category = Library::Of(*family_).Find(item.id);
    bool seen = true;
    for (const auto* above = category ? category->parent : nullptr; above; above = above->parent)
      seen = seen && unfolded->contains(above->id);
    item.back->node().SetActive(seen);
    QueltIconSprites::Set(item.arrow.Get(), unfolded->contains(item.id) ? "expand_more" : "chevron_right");
  }
}

// Colours all rows anew, at each change of the pointer or the choice. A chosen row keeps its
// ground under the pointer.
void QueltLibraryPage::Highlight() {
  const QueltTheme& theme = *QueltThemes::Current();
  const auto& colors = theme.palette;
  for (const RailItem& item : railItems_) {
    const bool chosen = item.id == category_, hovered = item.back->node().Get<RailRow>()->hovered;
    item.back->SetColor(chosen ? ChosenGround(theme) : hovered ? colors.surfaceRaised : Color{0, 0, 0, 0});
    QueltLitGround::Set(item.back->node(), chosen);
    item.words->SetColor(colors.textPrimary);
    item.words->SetBold(chosen);
    for (Graphic* quiet : {static_cast<Graphic*>(item.tally.Get()), static_cast<Graphic*>(item.arrow.Get())})
      quiet->SetColor(chosen ? colors.textSecondary : colors.textMuted);
  }
}

void QueltLibraryPage::Toggle(const std::string& id) {
  // erase returns 0 if the id wasn't there, and then it is put in.
  if (!unfolded->erase(id)) unfolded->insert(id);
  Fold();
}

void QueltLibraryPage::Unfold(const Library::Category* category) {
  for (const auto* above = category ? category->parent : nullptr; above; above = above->parent)
    unfolded->insert(above->id);
}

void QueltLibraryPage::Picked(const std::string& category) {
  category_ = category;
  const Library::Category* node = Library::Of(*family_).Find(category);
  // Picking opens a category with children but doesn't close it again; that is for the arrow.
  if (node && !node->children.empty()) unfolded->insert(category);
  Unfold(node);
  Fold();
  Highlight();
  Refill();
  shelf_->ScrollTo(0);
}

// ---- what is shown

void QueltLibraryPage::Typed(const std::string& words) {
  typed_ = words;
  Refill();
  shelf_->ScrollTo(0);
}

void QueltLibraryPage::ShowAll() {
  search_->Empty();
  // Refill reads typed_, not the field, so both have to be cleared.
  typed_.clear();
  category_.clear();
  if (rail_) Highlight();
  Refill();
}

void QueltLibraryPage::Refill() {
  showing_.clear();
  if (const auto& all = All()) {
    const std::string wanted = Library::Wanted(typed_);
    const Library::Category* within = family_ && !category_.empty() ? Library::Of(*family_).Find(category_) : nullptr;
    // Two rounds: first the typed words, then words like them, which are tried only when the first
    // round found nothing.
    for (const std::vector<std::string>& words : {std::vector{wanted}, Creator::AlikeWords::Of(wanted)}) {
      for (const Own<Library::Item>& item : *all) {
        // Without a chosen category everything passes. A known one accepts the ids that its node
        // holds; otherwise the record's own category has to be equal.
        const bool there = category_.empty() ||
                           (within ? within->ids.contains(item->Category()) : item->record.Categorie == category_);
        const auto matches = [&](const std::string& word) { return Library::Matches(*item, word); };
        if (there && std::ranges::any_of(words, matches)) showing_.push_back(item);
      }
      if (!showing_.empty()) break;
    }
    QueltOnDevice::LocalFirst(showing_, [](const Own<Library::Item>& item) { return item->File(); });
    // Names that contain the typed words move to the front. Being stable, this keeps the order
    // from LocalFirst within both groups, so it has to come second. With an empty wanted, find
    // returns 0 for each name and nothing moves.
    std::ranges::stable_partition(showing_, [&](const Own<Library::Item>& item) {
      return Text::Folded(item->Name()).find(wanted) != wanted.npos;
    });
    const bool none = all->empty() && !(family_ && *family_ == Library::Family::Models);
    const bool searches = !Text::IsBlank(typed_);
    notice_->Hide();
    if (showing_.empty()) {
      if (none)
        notice_->Say("search_off", {Key("none")});
      else if (searches)
        notice_->Say("search_off", {"objects.none"}, {"models.empty.search"});
      else
        notice_->Say("search_off", {"models.empty.category"});
      // The offer leads to ShowAll, so it needs a search or a category that can be cleared.
      if (!none && (searches || !category_.empty())) notice_->Offer("models.showAll");
    }
  }
  // Runs without a list too, and then empties the shelf.
  shelf_->Show(showing_.size());
}

}  // namespace Quelt::UI
