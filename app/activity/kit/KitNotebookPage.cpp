/*
 * Builds the notebook page: a search box, filter chips and a list of clues, pins and photos at the
 * left, and the chosen entry's details at the right. Filter, search text and selection are kept
 * per person outside the page, so a newly built page starts where the last one stopped. Refresh
 * brings everything up to date: the chips come first, as they may reset the filter, then the rows.
 * BuildRows gathers and sorts the entries, settles which one is selected, reuses rows that look
 * the same and ends by building the details. Typing and scrolling skip the chips and go straight
 * to BuildRows.
 */
#include "app/activity/kit/KitNotebookPage.h"

#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/QueltKit.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/ChipLines.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "base/Text.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LeftWide = 390, LeftPhone = 360, RowHigh = 60;
// Rows built at first, and added each time the list asks for more: of 40 entries 14 are built,
// then 28, then 40.
constexpr size_t AtOnce = 14;

// The filter is All, Pinned, Photos or the id of a clue category. The selection is an Entry key
// with its prefix, such as "clue:" and the clue's id, not a bare id.
struct Chosen {
  std::string filter = KitNotebookPage::All, search, selected;
};
PerPerson<Chosen> chosen;  // goes on when the window is opened again

// Without settings of a kit, callers get a default object. It is static because a reference to it
// is returned.
const KitSettings& Settings() {
  static const KitSettings none;
  const KitSettings* kit = KitSettings::Now();
  return kit ? *kit : none;
}

// One hit is enough. Each text is searched by itself, so a phrase can't match across the end of a
// title and the start of a text.
bool Matches(std::string_view search, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view text) { return CreatorUI::Finds(text, search); });
}

float LeftWidth() { return DeviceManager::IsMobile() ? LeftPhone : LeftWide; }

}  // namespace

// ---- what is listed

std::vector<KitNotebookPage::Entry> KitNotebookPage::Entries(const Notebook& book, std::string_view filter,
                                                             std::string_view search) {
  // Entries reads the book and filter it is given and not what is chosen on the page.
  std::vector<Entry> entries;
  const Color muted = CreatorUI::C(ColorRole::TextMuted);
  if (filter != Pinned && filter != Photos) {
    for (const NoteClue& clue : book.clues) {
      // Here a filter other than All can only be a category's id, since Pinned and Photos were
      // ruled out above.
      if (filter != All && clue.category != filter) continue;
      // The player's own note on a clue is searched too, though the row doesn't show it. It is
      // looked up only when there is a search.
      const std::string note = search.empty() ? "" : book.NoteOn(clue.id);
      if (!Matches(search, {clue.title, clue.text, clue.source, note})) continue;
      const ClueCategory* category = Settings().Category(clue.category);
      // A source that contains the title would say it twice: for the title "Key" and the source
      // "Key on the desk", the line shows the clue's text instead. A clue without text keeps its
      // source.
      const bool sourceIsSaid = !clue.text.empty() && clue.source.find(clue.title) != std::string::npos;
      entries.push_back(
          {.key = "clue:" + clue.id,
           .at = clue.at,
           .title = clue.title,
           .line = KitParts::Joined({category ? category->name.Get() : "", sourceIsSaid ? clue.text : clue.source}),
           .picture = clue.picture,
           .icon = clue.important ? "flag" : "lightbulb",
           .tone = category ? KitParts::ColourOf(category->color) : muted,
           .important = clue.important});
    }
  }
  if (filter == All || filter == Pinned) {
    for (const NotePin& pin : book.pinned) {
      if (!Matches(search, {pin.title, pin.text})) continue;
      // The prefix keeps the kinds apart in one list: a pin and a clue with the same id still have
      // different keys.
      entries.push_back({.key = "pin:" + pin.id,
                         .at = pin.at,
                         .title = pin.title,
                         .line = QueltLoc::Get("kit.pin.kind." + pin.kind),
                         .picture = pin.picture,
                         .icon = "flag",
                         .tone = muted});
    }
  }
  if (filter == All || filter == Photos) {
    for (const NotePhoto& photo : book.photos) {
      // The search covers all names in the photo, but the title shows two at most. With "lamp",
      // "door" and "cat", a search for "cat" finds the photo titled "lamp, door". So the match
      // must come before the cut.
      std::vector<std::string> first = KitPhotos::Names(photo);
      if (!Matches(search, {Text::Join(first, "\n")})) continue;
      first.resize(std::min<size_t>(first.size(), 2));
      // If the picture can't be had, its link stays empty and BuildRow draws the icon in its
      // place.
      entries.push_back({.key = "photo:" + photo.id,
                         .at = photo.at,
                         .title = first.empty() ? QueltLoc::Get("kit.photo.nothing") : Text::Join(first, ", "),
                         .line = QueltLoc::Get("kit.photo.meta", {QueltKit::Clock(photo.at)}),
                         .picture = KitPhotos::Has(photo) ? KitPhotos::Link(photo) : "",
                         .icon = "photo_camera_lg",
                         .tone = muted});
    }
  }
  // Important clues come first, then the newest: an important one of time 5 stands before others
  // of 9 and 7. Entries of equal time keep the order in which they were gathered, so rows don't
  // swap places between two builds.
  std::ranges::stable_sort(
      entries, [](const Entry& a, const Entry& b) { return a.important != b.important ? a.important : a.at > b.at; });
  return entries;
}

// ---- the page

KitNotebookPage::KitNotebookPage(Node& page) {
  Box& book = CreatorUI::Row(page, "Book", 16, -1, Align::UpperLeft);
  // Only the height is stretched. The left column keeps its fixed width and the details take what
  // remains.
  book.node().Get<RowLayout>()->SetExpand(false, true);
  Factory::Size(book, -1, -1, 1, 1);
  Box& left = CreatorUI::Column(book, "Left", 8);
  Factory::Size(left, LeftWidth(), -1, 0, 1);
  // The chips count the whole book whatever is typed, so they needn't be built again here.
  TextField& search = CreatorUI::SearchBox(left, {this, [this](const std::string& typed) {
                                                    chosen->search = Text::Trim(typed);
                                                    list_->SetPosition({0, 1});
                                                    BuildRows();
                                                  }});
  // Set quietly, because the listener above uses list_, which isn't set until further down.
  search.SetQuietly(chosen->search);
  search_ = search;
  chips_ = CreatorUI::Column(left, "Chips", 6);
  const CreatorUI::List list = CreatorUI::Scroll(left, "List");
  Factory::Size(list.view, -1, -1, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  list_ = list.view;
  UI::QueltLazyList::Drive(&list.view, {this, &KitNotebookPage::More});
  const CreatorUI::List detail = CreatorUI::Scroll(book, "Detail");
  Factory::Size(detail.view, -1, -1, 1, 1);
  detail.content.node().Get<ColumnLayout>()->SetSpacing(12).SetPadding({8, 0, 4, 16});
  detailView_ = detail.view;
  detail_ = detail.content;
  // Must come last: it fills the chips, the list and the details, whose members are all set above.
  Refresh();
}

void KitNotebookPage::Refresh() {
  BuildChips();
  BuildRows();
}

void KitNotebookPage::BuildChips() {
  constexpr float Slack = 4;
  const Notebook& book = QueltKit::Book();
  struct Chip {
    std::string id, words;
    std::optional<Color> dot;
  };
  // The first chip counts all three kinds: 5 clues, 2 pins and 1 photo make 8.
  std::vector<Chip> chips{
      {All, QueltLoc::Get("kit.filter.all", {book.clues.size() + book.pinned.size() + book.photos.size()}), {}}};
  for (const ClueCategory& category : Settings().categories) {
    const auto count = std::ranges::count(book.clues, category.id, &NoteClue::category);
    // A category without clues gets a chip only if the settings ask for it.
    if (count > 0 || Settings().emptyCategories)
      chips.push_back({category.id, QueltLoc::Get("kit.filter.category", {category.name.Get(), count}),
                       KitParts::ColourOf(category.color)});
  }
  if (!book.pinned.empty()) chips.push_back({Pinned, QueltLoc::Get("kit.filter.pinned", {book.pinned.size()}), {}});
  if (!book.photos.empty()) chips.push_back({Photos, QueltLoc::Get("kit.filter.photos", {book.photos.size()}), {}});
  // The last scene may have had other categories, and the last photo or pin may be gone.
  if (!std::ranges::count(chips, chosen->filter, &Chip::id)) chosen->filter = All;
  // The chosen filter and all chip texts, joined, tell whether anything changed. The exchange
  // stores the new string and returns the old one; if they are equal, the chips stay as they are.
  std::string said = chosen->filter;
  for (const Chip& chip : chips) said += "|" + chip.words;
  if (std::exchange(chipsSaid_, said) == said) return;
  CreatorUI::Clear(*chips_);
  ChipLines lines(*chips_, LeftWidth() - Slack, ChipLines::Use::Filtering);
  for (const Chip& chip : chips) {
    // The id is copied, as the chip itself is gone when this function ends. Clearing the selection
    // lets BuildRows take the first entry of the new list.
    const Action<> choose(this, [this, id = chip.id] {
      chosen->filter = id;
      chosen->selected.clear();
      list_->SetPosition({0, 1});
      Refresh();
    });
    lines.Add(chip.id, chip.words, chosen->filter == chip.id, choose, chip.dot);
  }
}

// ---- the list

void KitNotebookPage::BuildRows() {
  constexpr size_t Few = 12;  // the chips narrow the list as well
  const Notebook& notes = QueltKit::Book();
  const size_t all = notes.clues.size() + notes.pinned.size() + notes.photos.size();
  // Counts the whole book and not what the filter leaves, so choosing a narrow chip doesn't change
  // whether a search is offered. With 11 entries 0 is passed, with 12 it is 12.
  CreatorUI::OfferSearch(*search_, all < Few ? 0 : all);
  entries_ = Entries(notes, chosen->filter, chosen->search);
  // A selection that was filtered out or deleted passes to the first entry; an empty list leaves
  // none.
  if (!std::ranges::count(entries_, chosen->selected, &Entry::key))
    chosen->selected = entries_.empty() ? "" : entries_.front().key;
  // If the selected entry is at index 20 of 30, at least 21 rows are built. With an empty list
  // this gives 0, the next line asks for 1 row, and the clamp brings that back to 0. Its lower
  // bound is never above the upper one, as it is the smaller of 14 and the number of entries.
  const auto at = std::ranges::find(entries_, chosen->selected, &Entry::key) - entries_.begin();
  wanted_ = std::max(wanted_, static_cast<size_t>(at) + 1);  // a link may lead far down the list
  wanted_ = std::clamp(wanted_, std::min(AtOnce, entries_.size()), entries_.size());
  std::vector<Row> before = std::exchange(rows_, {});
  for (size_t i = 0; i < wanted_; ++i) {
    const Entry& entry = entries_[i];
    // What the row looks like, as one string. The mark at its end makes both the row that was
    // selected and the one that is now differ from before, so both are built again.
    const std::string said = entry.title + "\n" + entry.line + "\n" + entry.picture + "\n" + entry.icon +
                             (entry.key == chosen->selected ? "\n!" : "\n");
    const auto same = std::ranges::find_if(before, [&](const Row& row) { return row.key == entry.key; });
    // The node is checked too, since the reference may have lost it.
    const bool keeps = same != before.end() && same->said == said && same->node;
    rows_.push_back({entry.key, said, keeps ? same->node : Ref<Node>(BuildRow(entry))});
    // Taken out so that the loop below doesn't destroy a row still in use. The node had to be
    // copied first, as erasing ends the iterator.
    if (keeps) before.erase(same);
    // New rows are added at the end of the content; this puts new and kept ones in the order of
    // the entries.
    rows_.back().node->SetIndex(static_cast<int>(i));
  }
  // What is left here has either gone from the list or been replaced by a newly built row.
  for (const Row& row : before) {
    if (!row.node) continue;
    row.node->SetActive(false);
    Destroy(*row.node);
  }
  if (empty_) Destroy(*empty_);
  // An empty notebook and a search or filter that finds nothing are told apart by their text.
  if (entries_.empty()) {
    const Notebook& book = QueltKit::Book();
    const std::string key =
        book.clues.empty() && book.pinned.empty() && book.photos.empty() ? "kit.empty" : "kit.noMatch";
    empty_ = CreatorUI::EmptyState(list_->content()->node(), "lightbulb", key, key + ".line", 300).node();
  }
  if (auto* lazy = list_->node().Get<UI::QueltLazyList>()) lazy->hasMore = wanted_ < entries_.size();
  BuildDetail();
}

// BuildRows keeps the rows already there, so as a rule only the added ones are built.
void KitNotebookPage::More() {
  wanted_ = std::min(wanted_ + AtOnce, entries_.size());
  BuildRows();
}

const std::string& KitNotebookPage::Selected() { return chosen->selected; }

// Also used to jump to an entry from elsewhere. If the list doesn't have the key at present,
// filter and search are dropped so that it can appear. A key that isn't in the notebook at all
// ends with the first entry selected, by BuildRows.
void KitNotebookPage::Select(const std::string& key) {
  chosen->selected = key;
  if (!std::ranges::count(entries_, key, &Entry::key)) {
    chosen->filter = All;
    chosen->search.clear();
    search_->SetQuietly("");
  }
  Refresh();
  // Looks for the selection as BuildRows left it, not for the key: that may belong to the clicked
  // row's listener, and the row has been replaced by now.
  const auto row = std::ranges::find(rows_, chosen->selected, &Row::key);
  if (row == rows_.end()) return;
  Layout::Update();  // it may be new
  list_->Show(*row->node->Get<Box>(), 0);
}

// A row isn't updated once it is drawn. BuildRows makes a new one when title, line, picture, icon
// or selection differ.
Node& KitNotebookPage::BuildRow(const Entry& entry) {
  const bool selected = entry.key == chosen->selected;
  Box& card = CreatorUI::Card(list_->content()->node(), "Entry_" + entry.key, ColorRole::SurfaceSunken, 10, 0, 0);
  Factory::Size(card, -1, RowHigh, 1);
  if (selected) ShowChosen(card);
  // The listener copies the key, because the entries are replaced at each BuildRows while the row
  // may live on.
  card.node()
      .Add<::Button>([](::Button& button) { button.tinted = false; })
      .clicked.Listen(Action<>(this, [this, key = entry.key] { Select(key); }));
  Box& row = CreatorUI::Row(card, "Row", 10, RowHigh);
  row.node().Get<RowLayout>()->SetPadding({10, 10, 8, 8});
  Image& thumb = Factory::Panel(row, "Thumb", ColorRole::Surface, 8);
  // The theme's own colouring is switched off, as the entry's tone is set as the colour below.
  thumb.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  const Color tone = UI::QueltPaper::Legible(thumb, entry.tone);
  thumb.SetColor(tone.WithAlpha(0.22f));
  // The thumbnail, icon and words don't take the pointer, so a click on them reaches the card's
  // button.
  thumb.pointerTarget = false;
  Factory::Size(thumb, 44, 44, 0, 0);
  if (entry.picture.empty()) {
    Image& icon = CreatorUI::Icon(thumb, entry.icon, 22);
    icon.SetColor(tone);
    icon.pointerTarget = false;
    // Taken out of the layout, so that the anchors on the next line can centre it.
    CreatorUI::Loose(icon);
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  } else {
    CreatorPicture::Show(thumb, entry.picture, {.icon = 22, .longest = 160, .covers = true});
  }
  Box& words = CreatorUI::Column(row, "Words", 2);
  Factory::FillWidth(words);
  KitParts::OneLine(CreatorUI::Words(words, entry.title.empty() ? "-" : entry.title, TextRole::BodyStrong))
      .pointerTarget = false;
  KitParts::OneLine(CreatorUI::Words(words, entry.line, TextRole::Caption, ColorRole::TextMuted)).pointerTarget = false;
  return card.node();
}

}  // namespace Quelt::Creator
