/*
 * Draws the page on which makers set what learners investigate with, and writes their choices into
 * draft_. Fill builds the page from the draft from top to bottom; the handlers of the controls
 * change the draft and then call Changed, while those that merely open or close something set
 * redraw_. Which category and which clue are open is remembered by id in category_ and clue_,
 * because the nodes and references of one drawing don't outlast it. A new clue also leaves its
 * node name in showNext_, and OnLateFrame scrolls there once the page has been drawn.
 */
#include "app/activity/kit/KitSettingsPanel.h"

#include "app/activity/clues/ClueEditor.h"
#include "app/activity/clues/QueltClues.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/ChipLines.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/TypeOver.h"
#include "app/making/saving/SavedLine.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Serves both as the limit of the name field and as the length to which the typed name is cut, so
// the two can't drift apart.
constexpr size_t LongestName = 40;
// The option words "20" and "50" in BuildOptions are text keys and don't follow these numbers: who
// changes one must change the other, and the texts with it.
constexpr int FewPhotos = 20, ManyPhotos = 50;

}  // namespace

void KitSettingsPanel::Register() { AddTool(RoomTool::Group::Content, 5, "badge", "kit.settings.title"); }

// Both ids are emptied before the window shows, so it begins with no category and no clue
// unfolded, whatever was open the last time.
void KitSettingsPanel::Open() {
  KitSettingsPanel& panel = Begin();
  panel.category_.clear();
  panel.clue_.clear();
  panel.Show("QueltKitSettings", "kit.settings.title", 1120, 820);
}

// Runs after the page was drawn, since the card of a new clue doesn't exist yet when AddClue asks
// for it. The name is taken out of showNext_ before the search, so a wish is tried once and
// dropped, even if no node has that name or it lies in no scroll view.
void KitSettingsPanel::OnLateFrame() {
  if (showNext_.empty() || !modal_) return;
  Node* wanted = modal_->body->node().Find(std::exchange(showNext_, ""));
  ScrollView* view = wanted ? wanted->Above<ScrollView>() : nullptr;
  if (view) view->Show(*wanted->Get<Box>(), 200);
}

// ---- the page

void KitSettingsPanel::Fill() {
  Box& page = *modal_->body;
  BuildTools(page);
  if (!draft_->tools.empty()) BuildOptions(page);
  // Categories and clues show just while the notebook is among the tools. Switching it off hides
  // them but takes nothing out of the draft: the switch changes the list of tools alone, so they
  // are back when it is switched on again.
  if (draft_->Has(KitSettings::Notebook)) {
    BuildCategories(page);
    BuildClues(page);
    CreatorUI::Hint(page, "kit.settings.hosts", {QueltPlayers::HostWord()});
  }
  SavedLine::Add(*modal_->footer, {});
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check",
                    Action<>(&KitSettingsPanel::Close));
  modal_->Hug(360, 900);
}

void KitSettingsPanel::BuildTools(Node& page) {
  CreatorUI::Overline(page, "kit.settings.tools");
  Box& grid = CreatorUI::Grid(page, "Tools", {252, 0}, 12);
  for (const std::string_view name : KitSettings::Tools) {
    const std::string tool(name);
    const bool on = draft_->Has(tool);
    Box& card = CreatorUI::Card(grid, "Tool_" + tool, ColorRole::SurfaceSunken, 12, 14, 8);
    if (on) CreatorUI::Edge(card, CreatorUI::C(ColorRole::TextMuted));  // without a ground: there is a switch
    Box& head = CreatorUI::Row(card, "Head", 10, 32);
    CreatorUI::Icon(head, QueltKit::IconOf(tool), 22, on ? ColorRole::TextPrimary : ColorRole::TextSecondary);
    Factory::Size(CreatorUI::Label(head, "kit.tool." + tool, TextRole::BodyStrong).SetWrap(false), 10, 26, 1);
    ::Toggle& button = Factory::Switch(head, "Switch", "", true);
    Factory::Size(button, 52, 32, 0);
    // The switch gets its state before the listener is added, so drawing the page doesn't run the
    // handler below and isn't taken for a change by the maker.
    button.SetQuietly(on);
    button.changed.Listen(Action<bool>(this, [this, tool](bool use) {
      // The list is made anew in the order of KitSettings::Tools instead of adding at the end. If
      // that order is A, B, C and the draft holds A and C, switching B on gives A, B, C. The old
      // list is copied first because it is emptied before it is asked about the other tools. Names
      // that KitSettings::Tools doesn't hold, and doubles, drop out on the way.
      const std::vector<std::string> before = draft_->tools;
      draft_->tools.clear();
      for (const std::string_view one : KitSettings::Tools) {
        if (one == tool ? use : std::ranges::count(before, one) > 0) draft_->tools.emplace_back(one);
      }
      Changed();
    }));
    CreatorUI::Hint(card, "kit.tool." + tool + ".line").SetWrap(true);
  }
  if (draft_->tools.empty()) CreatorUI::Hint(page, "kit.settings.noTools");
}

// Draws one named choice between two options and hands set a bool: false for the first, true for
// the second. All texts hang on the key: "kit.settings.photos" with "20" and "50" reads
// "kit.settings.photos.20" and "kit.settings.photos.50", and the tooltip
// "kit.settings.photos.tip".
void KitSettingsPanel::Choice(Node& grid, const std::string& key, std::initializer_list<std::string> options,
                              bool second, std::function<void(KitSettings&, bool)> set) {
  Box& column = CreatorUI::Column(grid, key, 6);
  FieldName(column, key);
  std::vector<std::string> words;
  for (const std::string& option : options) words.push_back(QueltLoc::Get(key + "." + option));
  // The bool doubles as the index of the chosen entry, 0 or 1, and the handler turns it back by
  // comparing with 1. A third option would therefore count as the first. The handler keeps its own
  // copy of set, as it runs long after Choice has returned.
  DropDown& choice = CreatorUI::Dropdown(column, words, second, {this, [this, set](int chosen) {
                                                                   set(*draft_, chosen == 1);
                                                                   Changed();
                                                                 }});
  UI::QueltTooltipTarget::Explain(&choice, key + ".tip");
}

void KitSettingsPanel::BuildOptions(Node& page) {
  const bool notebook = draft_->Has(KitSettings::Notebook);
  Box& grid = CreatorUI::Grid(page, "Options", {338, 70}, 14);
  if (notebook) {
    Choice(grid, "kit.settings.notebook", {"personal", "team"}, draft_->notebook == KitSettings::PerTeam,
           [](KitSettings& kit, bool team) { kit.notebook = team ? KitSettings::PerTeam : KitSettings::Personal; });
  }
  // The draft may hold another number than the two on offer. With 30 photos the first option shows
  // as chosen, since 30 is below 50, and the 30 stays until somebody picks an entry.
  if (draft_->Has(KitSettings::Camera)) {
    Choice(grid, "kit.settings.photos", {"20", "50"}, draft_->photos >= ManyPhotos,
           [](KitSettings& kit, bool many) { kit.photos = many ? ManyPhotos : FewPhotos; });
  }
  Choice(grid, "kit.settings.available", {"start", "script"}, draft_->available == KitSettings::ByScript,
         [](KitSettings& kit, bool later) { kit.available = later ? KitSettings::ByScript : KitSettings::FromStart; });
  if (!notebook) return;
  Box& switches = CreatorUI::Row(page, "Switches", 28, -1, Align::UpperLeft);
  const auto half = [&](const char* name) -> Node& {
    Box& column = CreatorUI::Column(switches, name, 8);
    Factory::Size(column, 10, -1, 1);
    return column.node();
  };
  Node &first = half("First"), &second = half("Second");
  CreatorUI::SwitchRow(first, "kit.settings.keep", "kit.settings.keep.hint", draft_->keep,
                       {this,
                        [this](bool on) {
                          draft_->keep = on;
                          Changed();
                        }})
      .node()
      .parent()
      ->name = "Keep";
  // Depends on two values at once, and both are read while drawing, so the line comes and goes
  // with a new drawing of the page and not by itself.
  if (draft_->keep && draft_->notebook == KitSettings::PerTeam) CreatorUI::Hint(first, "kit.settings.keep.team");
  CreatorUI::SwitchRow(second, "kit.settings.emptyCategories", "kit.settings.emptyCategories.hint",
                       draft_->emptyCategories, {this, [this](bool on) {
                                                   draft_->emptyCategories = on;
                                                   Changed();
                                                 }});
}

// ---- categories

void KitSettingsPanel::BuildCategories(Node& page) {
  CreatorUI::Overline(page, "kit.settings.categories");
  constexpr float Wide = 1020;
  Box& column = CreatorUI::Column(page, "Categories", 8);
  if (draft_->categories.empty()) CreatorUI::Hint(column, "kit.settings.noCategories");
  ChipLines chips(column, Wide);
  // The handlers take a copy of the id and not the category, because adding or deleting one moves
  // the others within the vector.
  for (const ClueCategory& category : draft_->categories) {
    QueltButton& chip = chips.Add(category.id, category.name.Get(), category_ == category.id,
                                  {this,
                                   [this, id = category.id] {
                                     // Pressing the open category closes it, pressing another
                                     // moves the editor there: with "c1" open, "c1" leaves nothing
                                     // open and "c2" opens "c2". Nothing in the draft changes, so
                                     // this asks for a new drawing without calling Changed.
                                     category_ = category_ == id ? "" : id;
                                     redraw_ = true;
                                   }},
                                  KitParts::ColourOf(category.color));
    UI::QueltTooltipTarget::Explain(&chip, "kit.settings.category.tip");
  }
  CreatorUI::Button(page, "kit.settings.addCategory", ButtonVariant::Ghost, "add",
                    {this, &KitSettingsPanel::AddCategory}, ControlSize::Small, "kit.settings.addCategory.tip");
  if (const ClueCategory* open = draft_->Category(category_)) BuildCategory(page, *open);
}

void KitSettingsPanel::AddCategory() {
  const size_t count = draft_->categories.size();
  // The colour goes round the palette by the number of categories there are: with a palette of
  // eight, the ninth one (count 8, 8 % 8 = 0) would begin again at the first colour.
  ClueCategory category{.id = Merge::NewId("c"),
                        .color = std::string(CreatorUI::Palette[count % std::size(CreatorUI::Palette)])};
  category.name.Set(QueltLoc::Get("kit.settings.categoryN", {count + 1}));
  // The id must be read before the category is moved into the draft; afterwards the local one no
  // longer holds it reliably.
  category_ = category.id;
  newCategory_ = true;
  draft_->categories.push_back(std::move(category));
  Changed();
}

// Looks the open category up by id at the moment of the change. If it is gone by then, change
// isn't called and neither is Changed, so a late event from an old field does no harm to another
// category.
template <class F>
void KitSettingsPanel::EditCategory(F change) {
  const auto found = std::ranges::find(draft_->categories, category_, &ClueCategory::id);
  if (found == draft_->categories.end()) return;
  change(*found);
  Changed();
}

void KitSettingsPanel::BuildCategory(Node& page, const ClueCategory& category) {
  constexpr float LabelWidth = 150;
  Box& card = CreatorUI::Card(page, "CategoryEditor", ColorRole::SurfaceRaised, 12, 14, 8);
  TextField& field = CreatorUI::Field(CreatorUI::LabelledRow(card, "kit.settings.category.name", LabelWidth),
                                      "kit.settings.category.name.placeholder", category.name.Get(),
                                      {this, [this](const std::string& typed) {
                                         // Trimmed first, so blanks at the front don't use up the
                                         // length. A name of nothing but blanks isn't stored: the
                                         // category keeps its last name while the field is being
                                         // emptied and filled again.
                                         const std::string name = Text::Cut(Text::Trim(typed), LongestName);
                                         if (!name.empty())
                                           EditCategory([&](ClueCategory& open) { open.name.Set(name); });
                                       }});
  field.limit = LongestName;
  // The flag is taken down as it is read, so typing starts by itself in the first drawing after
  // AddCategory and not in each later one.
  if (std::exchange(newCategory_, false)) TypeOver(field);
  CreatorUI::Swatches(
      CreatorUI::LabelledRow(card, "kit.settings.category.colour", LabelWidth),
      {CreatorUI::Palette.begin(), CreatorUI::Palette.end()}, category.color,
      {this, [this](const std::string& picked) { EditCategory([&](ClueCategory& open) { open.color = picked; }); }});
  // Counts the clues of the whole scene and not just those of this draft, so the maker sees before
  // deleting what still belongs to the category.
  const auto used = std::ranges::count_if(QueltClues::All(QueltClues::Editing),
                                          [&](const SceneClue& clue) { return clue.def.category == category.id; });
  Box& foot = CreatorUI::Row(card, "Foot", 8, 36);
  CreatorUI::Hint(foot, used ? "kit.settings.category.used" : "kit.settings.category.unused", {used});
  CreatorUI::Spring(foot);
  CreatorUI::Button(foot, "kit.settings.category.delete", ButtonVariant::Ghost, "delete",
                    {this,
                     [this, id = category.id] {
                       // Clues of this category keep its id. BuildClue then finds no category for
                       // them and draws the muted dot.
                       std::erase_if(draft_->categories, [&](const ClueCategory& one) { return one.id == id; });
                       category_.clear();
                       Changed();
                     }},
                    ControlSize::Small);
}

// ---- clues that scripts give

void KitSettingsPanel::BuildClues(Node& page) {
  CreatorUI::Overline(page, "kit.settings.clues");
  CreatorUI::Hint(page, "kit.settings.clues.hint").SetWrap(true);
  // Drawn from a copy, so the references given to BuildClue hold for the whole loop, whatever
  // becomes of the list in the draft meanwhile.
  const std::vector<ClueDef> clues = draft_->clues;
  for (const ClueDef& clue : clues) BuildClue(page, clue);
  CreatorUI::Button(page, "kit.settings.addClue", ButtonVariant::Ghost, "add", {this, &KitSettingsPanel::AddClue},
                    ControlSize::Small, "kit.settings.addClue.tip");
}

void KitSettingsPanel::AddClue() {
  ClueDef clue = ClueDef::Fresh(NewName("kit.settings.newClueN", draft_->clues, &ClueDef::Title));
  clue.picture = ClueDef::PictureNone;
  clue_ = clue.id;
  // Must be the name that BuildClue gives the card, or OnLateFrame finds nothing to scroll to.
  // Like clue_, it is set before the clue is moved away.
  showNext_ = "Clue_" + clue.id;
  draft_->clues.push_back(std::move(clue));
  Changed();
}

void KitSettingsPanel::BuildClue(Node& page, const ClueDef& clue) {
  const bool open = clue_ == clue.id;
  const ClueCategory* category = draft_->Category(clue.category);
  Box& card = CreatorUI::Card(page, "Clue_" + clue.id, ColorRole::SurfaceSunken, 10, 0, 0);
  Box& row = CreatorUI::Row(card, "Row", 10, 48);
  row.node().Get<RowLayout>()->SetPadding({12, 8, 6, 6});
  CreatorUI::Dot(row, category ? KitParts::ColourOf(category->color) : CreatorUI::C(ColorRole::TextMuted), 10);
  Label& title = CreatorUI::Words(row, clue.Title(), TextRole::BodyStrong);
  Factory::Size(title.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis), 10, 24, 1);
  Label& id = CreatorUI::Words(row, clue.id, TextRole::Caption, ColorRole::TextMuted);
  // Serves the delete button and the editor alike. Say the card was drawn for "a" and a new title
  // has made the id "b" without a new drawing: the copied id still says "a", but clue_ says "b",
  // and "b" is what goes. A closed card can't have been renamed here, so its copied id holds.
  const auto remove = [this, open, id = clue.id] {
    const std::string gone = open ? clue_ : id;  // that of an open one follows its title
    std::erase_if(draft_->clues, [&](const ClueDef& one) { return one.id == gone; });
    if (clue_ == gone) clue_.clear();
    Changed();
  };
  CreatorUI::IconButton(row, "Edit", open ? "expand_more" : "edit", "kit.settings.clue.edit.tip",
                        {this,
                         [this, open, id = clue.id] {
                           clue_ = open ? "" : id;
                           redraw_ = true;
                         }},
                        ControlSize::Small);
  CreatorUI::IconButton(row, "Delete", "delete", "kit.settings.clue.delete.tip", {this, remove}, ControlSize::Small);
  if (!open) return;
  Box& editor = CreatorUI::Column(page, "ClueEditor", 8, {0, 0, 0, 4});
  ClueEditor::Build(
      editor,
      {.now = clue,
       .save = {this,
                [this, remove, title = Ref<Label>(title), id = Ref<Label>(id)](const std::optional<ClueDef>& changed) {
                  if (!changed) return remove();
                  // Found by the id from before this change, so clue_ may move on to the new id
                  // only after the clue is written. If it didn't move on, the next change would
                  // find nothing and be lost.
                  const auto at = std::ranges::find(draft_->clues, clue_, &ClueDef::id);
                  if (at == draft_->clues.end()) return;
                  // Compared before the clue is overwritten, as both sides would be equal
                  // afterwards.
                  const bool sorted = at->category != changed->category;  // the dot shows it
                  *at = *changed;
                  clue_ = changed->id;
                  // The labels are set in place, so a new title needs no new drawing while
                  // somebody types. Both are held as Ref and asked first, since the row may be
                  // gone by the time the editor saves.
                  if (title) title->SetText(changed->Title());
                  if (id) id->SetText(changed->id);
                  Changed(sorted);
                }},
       .redraw = {this, [this] { redraw_ = true; }},
       .words = clue.Title(),
       .hintKey = "kit.settings.clue.adds.hint"});
}

}  // namespace Quelt::Creator
