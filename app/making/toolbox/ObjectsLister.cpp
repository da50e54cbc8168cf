/*
 * Keeps a window with the things placed in the space, sorted by name and narrowed by a filter.
 * CreateList gathers rows_ afresh, Sift turns them into matching_, a list of places in rows_, and
 * FillRow reads both when the shelf fills a cell. OnFrame puts the window in its place, closes it
 * where it has no room, and notices things that came, went or were renamed. As matching_ holds
 * places and not things, new rows_ have to be sifted before cells are filled from them.
 */
#include "app/making/toolbox/ObjectsLister.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/InLine.h"
#include "app/making/editing/EditActions.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/WorkCanvas.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/space/models/ModelClips.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/Text.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;
using Quelt::UI::MeansToDelete, Quelt::UI::QueltObjectKinds, Quelt::UI::QueltThemes;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

// What a cell needs to be filled again. The same cell can show one row after another, so its
// buttons read `object` at the moment of the click and keep no thing of their own.
struct RowView final : Component {
  Ref<Image> plate, disc;
  Ref<Label> mark, name;
  Ref<QueltButton> play, remove;
  Ref<RuntimeMadeObject> object;
};

}  // namespace

// ---- the window

ObjectsLister& ObjectsLister::Make() {
  // The window is made at the first call and stays hidden until Open. IsOpen answers false without
  // making it.
  if (!Instance) {
    Instance = WorkCanvas("ObjectsLister").node().Add<ObjectsLister>();
    Instance->Build();
  }
  return *Instance;
}

void ObjectsLister::Toggle() { Make().Open(!IsOpen()); }

void ObjectsLister::Press() {
  // Where the window comes back from its title, the press is used up by that and must not close it
  // as well.
  if (!FoldsForThing::ComesBack(Make().node())) Toggle();
}

void ObjectsLister::Build() {
  canvas_ = node().Get<Canvas>();
  // OnFrame leaves at once while the canvas is off, so a window that nobody opened compares no
  // names.
  canvas_->SetEnabled(false);
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 16, 14, 10);
  card_ = card;
  card.node().Add<FoldsForThing>().hasButton = [] { return true; };
  Box& head = CreatorUI::Row(card, "Head", 4, 40);
  Factory::Size(CreatorUI::Label(head, "objects.title", TextRole::Subheading), -1, 26, 1);
  CreatorUI::IconButton(head, "Refresh", "refresh", "objects.refresh", {this, &ObjectsLister::CreateList},
                        ControlSize::Small, ButtonVariant::Ghost);
  CreatorUI::IconButton(head, "Close", "close", "common.close", {this, [this] { Open(false); }}, ControlSize::Small,
                        ButtonVariant::Ghost);
  sift_ = KindFilter::Build(card);
  sift_->Changed.Listen(this, &ObjectsLister::Search);
  nothing_ = CreatorUI::EmptyState(card, "view_in_ar", "objects.none", "objects.none.line", 220).node();
  CreatorUI::Button(*nothing_, "toolbox.add", ButtonVariant::Secondary, "add_box",
                    Action<>([] { QueltSpawnDock::Make().Open(true); }), ControlSize::Small);
  shelf_ = CreatorShelf::Build(
      card, "List", {.size = {0, RowHeight}, .between = 6, .margin = 0},
      [this](Node& shelf) -> Node& { return BuildRow(shelf); },
      [this](Node& cell, size_t item) { FillRow(cell, item); });
  shelf_->node().Add<Quelt::UI::BarInMargin>();
  Factory::Size(*shelf_, -1, 120, 1, 1);
}

void ObjectsLister::Open(bool open) {
  // Asking for the state it already has changes nothing: the words typed stay, and the list isn't
  // made anew.
  if (open == canvas_->enabled()) return;
  // The selection has to go first. With a thing still selected on a phone, the OnFrame below would
  // close the window again.
  if (open && DeviceManager::IsMobile() && QueltInspectorTabs::Selected()) QueltInspectorTabs::letGo.Get()();
  canvas_->SetEnabled(open);
  if (!open) return CreatorUI::LetGoOfKeyboard(node());
  // Cleared before CreateList, so that its Sift doesn't go by the words of the last visit.
  sift_->Clear();
  CreateList();
  OnFrame();  // it stands in its place before it is laid out
  CreatorUI::Arrive(&node());
}

// ---- what stands there

void ObjectsLister::CreateList() {
  // OnFrame compares this with the current version and makes the list anew when they differ.
  seen_ = RuntimeMadeObject::ContentVersion;
  rows_.clear();
  std::vector<Kind> kinds;
  for (RuntimeMadeObject* object : RuntimeMadeObject::All.Get()) {
    if (object->beingDeleted || object->node().Get<QueltHiddenRecord>()) continue;
    // The row shows and sorts by `name`; the filter searches in `folded`. Both are kept, so
    // folding is done once for a list and not at each letter typed.
    std::string name = NameOf(*object), folded = Text::Folded(name);
    rows_.push_back({Ref<RuntimeMadeObject>(object), KindOf(*object), std::move(name), std::move(folded)});
    // Each kind goes in once, in the order it is first met: things of kinds A, B, A offer A, B.
    if (std::ranges::find(kinds, rows_.back().kind) == kinds.end()) kinds.push_back(rows_.back().kind);
  }
  // Stable, so that things with the same name keep the order they have in All.
  std::ranges::stable_sort(rows_, [](const Row& a, const Row& b) { return Text::Order(a.name, b.name) < 0; });
  sift_->Offer(kinds);
  // Has to come last: until then matching_ holds places in the former rows_.
  Sift();
}

// Asks all the rows, also those that the filter keeps out, as they were at the last CreateList.
bool ObjectsLister::Holds(Kind kind) const { return std::ranges::find(rows_, kind, &Row::kind) != rows_.end(); }

void ObjectsLister::Sift() {
  // Without a `rare`, Fitting turns to other words for a thing only when no name fits. With
  // nothing typed each name fits, and just the chosen kind narrows the list.
  matching_ = sift_->Fitting(rows_.size(),
                             [this](size_t i) { return std::pair(rows_[i].kind, std::string_view(rows_[i].folded)); });
  nothing_->SetActive(matching_.empty());
  shelf_->node().SetActive(!matching_.empty());
  shelf_->Show(matching_.size());
}

void ObjectsLister::Search() {
  shelf_->ScrollTo(0);
  Sift();
}

void ObjectsLister::OnFrame() {
  // Nothing is moved or filled anew under a pointer that holds the list; the frames after it catch
  // up.
  if (!canvas_->enabled() || PointerModule::Holds(shelf_->node())) return;
  // A phone has room for one panel: that of the thing that is selected.
  if (!EditMode::IsOn() || (DeviceManager::IsMobile() && QueltInspectorTabs::Selected())) return Open(false);
  RightEdge::Place(*card_, DeviceManager::IsMobile() ? QueltSpawnDock::Width : Width, shelf_->node());
  RuntimeMadeObject* chosen = QueltInspectorTabs::Selected();
  // Filling the cells again only for the mark is worth it just when the selection has changed.
  const bool marks = !(chosen_ == chosen);
  chosen_ = Ref<RuntimeMadeObject>(chosen);
  // Comparing all names in each frame would be wasteful. At 60 frames a second, 0.4 seconds make
  // it about one frame in 24.
  if (Clock::RealTime() >= nextNames_) {
    nextNames_ = Clock::RealTime() + NamesEvery;
    // Names change without anything coming or going.
    const bool other = std::ranges::any_of(rows_, [](const Row& row) {
      return !row.object || row.object->beingDeleted || NameOf(*row.object) != row.name;
    });
    // CreateList ends in Sift, which shows the shelf again, so a changed mark is drawn with it.
    if (other || seen_ != RuntimeMadeObject::ContentVersion) return CreateList();
    return shelf_->Show(matching_.size());  // what plays
  }
  if (marks) shelf_->Show(matching_.size());
}

void ObjectsLister::Choose(RuntimeMadeObject& object) {
  // A click can come before OnFrame has noticed that the thing is going. Then the list is made
  // anew and nothing is selected.
  if (object.beingDeleted) return CreateList();
  CreatorEdit::choose.Get()(object, true);
}

// All else stands in the surroundings: they don't go by a slip of the hand.
Task<> ObjectsLister::Delete(Ref<RuntimeMadeObject> object) {
  if (object->env || object->isSceneEnvironment) {
    const std::string title = QueltLoc::Get("objects.surroundings.title"),
                      message = QueltLoc::Get("objects.surroundings.about");
    // The answer can take a while. The thing may be gone by then, and so may this window, which is
    // why both are asked about again below.
    if (!co_await MeansToDelete(title, message)) co_return;
  }
  if (object) Quelt::Editing::EditActions::Delete({object});
  if (!Ended()) CreateList();
}

// ---- a row

Node& ObjectsLister::BuildRow(Node& shelf) {
  Image& plate = *ListRow(shelf, "Row").node().Get<Image>();
  RowView& view = plate.node().Add<RowView>();
  view.plate = plate;
  view.disc = CreatorUI::Dot(plate, {1, 1, 1}, 30);
  view.mark = Factory::Icon(*view.disc, "Mark", 0xE53B, 17);
  Factory::Stretch(view.mark->box());
  view.name = CreatorUI::Words(plate, "", TextRole::Body);
  // Rows for fingers are high enough for two lines of a long name.
  const bool high = DeviceManager::IsMobile();
  view.name->SetWrap(high).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  // With a least width of 0 a long name can give way and end in dots, and the buttons keep their
  // room.
  Factory::Size(*view.name, -1, high ? 52 : 24, 1).SetMinWidth(0);
  view.play = CreatorUI::IconButton(plate, "Play", "play_arrow", "objects.row.play.tip",
                                    {&view,
                                     [&view] {
                                       // The clips themselves are asked, so one button both starts
                                       // and stops. Its picture follows when the row is next
                                       // filled.
                                       if (auto* clips = view.object ? view.object->node().Get<ModelClips>() : nullptr)
                                         view.object->Play(ModelClips::Call, !clips->Playing());
                                     }},
                                    ControlSize::Small, ButtonVariant::Ghost);
  view.remove = CreatorUI::IconButton(plate, "Delete", "delete", "objects.row.delete.tip",
                                      {&view,
                                       [this, &view] {
                                         if (view.object) Delete(view.object).Forget();
                                       }},
                                      ControlSize::Small, ButtonVariant::Ghost);
  Quelt::Creator::RowTools::Behind(view.name->node(), plate.node());
  Quelt::UI::QueltCardFeel::On(plate, &plate, nullptr);
  Quelt::UI::QueltTooltipTarget::Explain(&plate, "objects.row.tip");
  plate.node()
      .Add<::Button>([&](::Button& made) {
        made.target = plate;
        made.tinted = false;
      })
      .clicked.Listen(Action<>(this, [this, &view] {
        if (view.object) Choose(*view.object);
      }));
  return plate;
}

void ObjectsLister::FillRow(Node& cell, size_t item) {
  auto& view = *cell.Get<RowView>();
  // `item` counts what is shown, and matching_ leads from there to the row: with matching_ {2, 5},
  // item 1 is rows_[5].
  const Row& row = rows_[matching_[item]];
  const auto* theme = QueltThemes::Current();
  const Color colour = QueltObjectKinds::Colour(row.kind, theme);
  view.object = row.object;
  cell.name = row.name;
  view.name->SetText(row.name);
  view.mark->SetText(QueltObjectKinds::Glyph(row.kind));
  view.mark->SetColor(colour);
  // A fifth of the way to the kind's colour: a channel of 0.9 and one of 0.4 give 0.9 + 0.2 * (0.4
  // - 0.9) = 0.8.
  view.disc->SetColor(Lerp(theme->palette.surfaceSunken, colour, 0.2f));
  ShowChosen(view.plate->node(), row.object && row.object == chosen_.Get());
  auto* clips = row.object ? row.object->node().Get<ModelClips>() : nullptr;
  // Set both ways, as the cell may come from a thing with clips to one without.
  view.play->node().SetActive(clips && clips->Any());
  if (clips) view.play->ShowPicture(clips->Playing() ? "stop" : "play_arrow");
}
