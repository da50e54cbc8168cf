/*
 * Shows the list of unsaved changes and carries out what is pressed there: saving, taking back,
 * loading and clearing. The panel is made once, on first use, and then switched on and off by its
 * canvas. Events merely mark it stale; OnFrame fills it again when nobody is using the list, and
 * OnLateFrame places it and renews its status four times a second. Fill settles the height the
 * list would like, and Place cuts that down to the room there is.
 */
#include "app/making/saving/QueltSceneChangesPanel.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/saving/RoomBaseline.h"
#include "app/making/saving/SceneSaver.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI, Quelt::Creator::ListRow, Quelt::Creator::QueltInspectorTabs;
using Quelt::Editing::EditBar;
using Factory = QueltUIFactory;
using Kind = QueltSceneChanges::Kind;

namespace {

// How often an open panel is placed again and its status read.
constexpr double Every = 0.25;  // seconds
// The height of an empty list, and the least a longer one is squeezed to.
constexpr float LeastList = 120;

float RowHeight() { return QueltPhoneSize::IsPhone() ? 72 : 58; }  // of two lines

QueltSceneChanges& Changes() { return QueltSceneChanges::Ensure(); }
bool Saving() { return SceneSaver::Instance && SceneSaver::Instance->isSaving(); }

const char* IconOf(Kind kind) { return kind == Kind::Added ? "add_circle" : kind == Kind::Changed ? "edit" : "delete"; }

// What was changed a moment ago may not have come back from the room yet.
Task<> SaveOrSay() {
  constexpr double Echo = 0.3;
  static PerRun<bool> waits;
  if (Saving()) {  // it began before the latest changes
    // However often the shortcut is pressed during a save, one call waits and the others end here,
    // so at most one more save follows.
    if (std::exchange(*waits, true)) co_return;
    while (Saving()) co_await NextFrame();
    waits = false;
    // The space may have been left during the wait, and its saver with it.
    if (!SceneSaver::Instance) co_return;
    // Before this, the list may still compare with the older document and count what has just been
    // saved.
    co_await Changes().Known();
    if (Changes().CountNow()) QueltSceneChangesPanel::SaveAll();
    co_return;
  }
  // Waits just when nothing was found, so a change that is already known is saved without delay.
  if (!Changes().CountNow()) co_await RealSeconds(Echo);
  if (Changes().CountNow())
    QueltSceneChangesPanel::SaveAll();
  else if (!Saving())
    QueltToasts::ShowKey("scene.changes.allSaved");
}

// Others who have changed these: "jonas, lena".
std::string Others(const std::vector<QueltSceneChanges::Entry>& entries) {
  // A set names somebody once who changed several of these, and sorts the names.
  std::set<std::string> all;
  for (const QueltSceneChanges::Entry& entry : entries) {
    for (std::string& name : RoomBaseline::OthersAt(entry.Id)) all.insert(std::move(name));
  }
  return Text::Join({all.begin(), all.end()}, ", ");
}

// "block.objectives" reads as its tab does, "block.sceneLook" Scene look.
std::string PlainWords(std::string_view group) {
  // Six is the length of "block.".
  if (group.starts_with("block.")) group.remove_prefix(6);
  if (const std::string_view tab = QueltInspectorTabs::TitleKeyOf(group); !tab.empty()) return QueltLoc::Get(tab);
  std::string words;
  for (const char letter : group) {
    // In ASCII the cases lie 32 apart: the "s" of "sceneLook" is 115 and becomes 83, "S", and its
    // "L" is 76 and becomes a space and 108, "l".
    const bool capital = letter >= 'A' && letter <= 'Z';
    if (words.empty())
      words += static_cast<char>(letter >= 'a' && letter <= 'z' ? letter - 32 : letter);
    else if (capital)
      words.append(" ").append(1, static_cast<char>(letter + 32));
    else
      words += letter;
  }
  return words;
}

}  // namespace

// ---- opening and closing

QueltSceneChangesPanel& QueltSceneChangesPanel::Ensure() {
  if (!live_) {
    Canvas& canvas = CreatorUI::Canvas("QueltSceneChangesPanel");
    Quelt::UI::QueltFingerSize::On(canvas);
    live_ = canvas.node().Add<QueltSceneChangesPanel>();
    live_->canvas_ = canvas;
    live_->Build();
    canvas.SetEnabled(false);
    // Hear just sets stale_, so several events in one frame cost a single Fill. The language
    // counts as well, because the rows hold finished texts.
    QueltSceneChanges::Changed->Listen(live_.Get(), &QueltSceneChangesPanel::Hear);
    QueltLoc::Changed().Listen(live_.Get(), &QueltSceneChangesPanel::Hear);
  }
  return *live_;
}

void QueltSceneChangesPanel::Toggle() { IsOpen() ? Close() : Open(); }

void QueltSceneChangesPanel::Open() {
  QueltSceneChangesPanel& panel = Ensure();
  panel.canvas_->SetEnabled(true);
  // This measures in a later frame. Fill shows the list as it is known now, and Changed brings the
  // rest if it turns out different.
  Changes().Refresh();
  panel.Fill();
  panel.Mark();
  // Comes after Fill, which sets the listHeight_ that is used here.
  panel.Place();
  CreatorUI::Arrive(&panel.node());
  EditBar::Refresh();
}

void QueltSceneChangesPanel::Close() {
  if (!IsOpen()) return;
  live_->canvas_->SetEnabled(false);
  live_->marks_->Clear();
  EditBar::Refresh();
}

void QueltSceneChangesPanel::OnFrame() {
  if (!IsOpen()) return;
  // The chip "SceneState" is what Place goes by, so the panel can't stay without it.
  if (!QueltEditPresenter::IsEditing() || !EditBar::Find("SceneState")) return Close();
  if (RightEdge::HoldsOne() && RightEdge::Taken() > 0) return Close();  // there is room for one, and the newest wins
  if (stale_ && !CreatorUI::InUse(*list_)) {                            // else a press there would be lost
    stale_ = false;
    Fill();
    Mark();
  }
  // While something holds the focus, Escape is left to it.
  if (Keyboard::WentDown(Key::Escape) && !QueltHoldsFocus::Current()) Close();
}

void QueltSceneChangesPanel::OnLateFrame() {
  if (!IsOpen() || Clock::RealTime() < placeAgain_) return;
  placeAgain_ = Clock::RealTime() + Every;
  Place();
  ShowStatus();
}

// ---- building

void QueltSceneChangesPanel::Build() {
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 16, 20, 12);
  // The card is held by its lower right corner, measured from the lower left of the canvas. Place
  // works out its position in these terms.
  card.SetAnchors({0, 0}).SetPivot({1, 0}).SetSize({Width, 520});
  // The card's height follows what is in it, so Place needs to size nothing but the list.
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  card_ = card;

  Box& head = CreatorUI::Row(card, "Head", 10, 36);
  Image& icon = CreatorUI::Icon(head, "save", 24);
  headIcon_ = icon.node();
  Label& title = CreatorUI::Label(head, "scene.changes.title", TextRole::Heading);
  title.SetWrap(false);
  Factory::Size(title, -1, 36, 1);
  CreatorUI::IconButton(head, "Close", "close", "common.close", &QueltSceneChangesPanel::Close);
  Label& status = CreatorUI::Words(card, "", TextRole::BodySmall, ColorRole::TextSecondary);
  Factory::Size(status, -1, 20, 1);
  status_ = status;
  show_ = Factory::Switch(card, "ShowInScene", "scene.changes.show");
  Factory::Size(*show_, -1, 32, 1);
  show_->changed.Listen(Action<bool>(this, [this](bool) { Mark(); }));
  Factory::Divider(card, "Rule");

  CreatorUI::List list = CreatorUI::Scroll(card, "List");
  // On phones, what one seldom needs stands below the changes, and scrolls with them.
  const bool phone = QueltPhoneSize::IsPhone();
  list.content.node().Get<ColumnLayout>()->SetSpacing(phone ? 10 : 4);
  // Fill clears list_ as a whole. On phones it is therefore a column of its own, or the switch and
  // the file buttons in the same scrolled content would be cleared too.
  list_ = phone ? CreatorUI::Column(list.content, "Changes", 4) : list.content;
  scroll_ = list.view.node();
  // On phones the words scroll with the content; elsewhere they are stretched over the view, in
  // the middle of the empty list.
  Box& none = CreatorUI::Column(phone ? list.content.node() : list.view.node(), "Empty", 8);
  none.node().Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
  if (!phone) Factory::Stretch(none);
  Factory::Size(CreatorUI::Icon(none, "check_circle", 40, ColorRole::Success), 40, 40, 0);
  Label& words = CreatorUI::Label(none, "scene.changes.none", TextRole::Body, ColorRole::TextSecondary);
  words.SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Size(words, 360, -1, 0);
  empty_ = none.node();
  Factory::Divider(card, "Rule2");

  Box& actions = CreatorUI::Row(card, "Actions", 10, 44);
  auto button = [](Node& row, std::string name, std::string_view key, ButtonVariant variant, std::string_view picture,
                   void (*press)(), ControlSize size = ControlSize::Medium) -> QueltButton& {
    QueltButton& made = CreatorUI::Button(row, key, variant, picture, press, size);
    made.node().name = std::move(name);
    Factory::FillWidth(made);
    return made;
  };
  save_ = button(actions, "Save", "scene.changes.save", ButtonVariant::Primary, "save", &SaveAll);
  revert_ = button(actions, "Revert", "scene.changes.revert", ButtonVariant::Secondary, "history", &AskRevert);
  Node& seldom = phone ? list.content.node() : card.node();
  Box& more = CreatorUI::Row(seldom, "More", 10, 36);
  auto_ = Factory::Switch(more, "AutoSave", "scene.changes.auto");
  // Says the label again with the minutes put in; 300 seconds would read as 5.
  LocalizedText::Say(auto_->node().Child("Label")->Get<Label>(), "scene.changes.auto",
                     {Numbers::RoundToInt(SceneSaver::AutoSaveSeconds / 60)});
  Factory::Size(*auto_, -1, 32, 1);
  auto_->changed.Listen(Action<bool>(this, [this](bool on) { AutoSave(on); }));
  // One of them empties the room: it is red, and well apart from the other.
  Box& files = CreatorUI::Row(seldom, "Files", 48, 36);
  button(files, "Load", "scene.changes.load", ButtonVariant::Secondary, "download", &AskLoad, ControlSize::Small);
  QueltButtonGround::Set(button(files, "Clear", "scene.changes.clear", ButtonVariant::Secondary, "delete_sweep",
                                &AskClear, ControlSize::Small),
                         QueltButtonGround::Kind::Grave);
}

// ---- what it lists

void QueltSceneChangesPanel::Hear() { stale_ = true; }

void QueltSceneChangesPanel::Fill() {
  constexpr float Most = 345;
  // The 4 is the spacing between rows that Build sets, so a row takes 62 where it is 58 high.
  const float row = RowHeight() + 4;
  CreatorUI::Clear(*list_);
  const std::vector<Entry>& entries = Changes().Entries();
  size_t rows = std::min(entries.size(), MostRows);
  for (size_t i = 0; i < rows; ++i) AddRow(entries[i]);
  if (entries.size() > rows) {
    Label& more = CreatorUI::Words(*list_, QueltLoc::Get("scene.changes.andMore", {entries.size() - rows}),
                                   TextRole::Caption, ColorRole::TextMuted);
    more.SetAlign(AlignX::Center, AlignY::Middle);
    Factory::Size(more, -1, 24, 1);
    // The line that tells how many more there are counts as a row for the height below.
    ++rows;
  }
  empty_->SetActive(entries.empty());
  // Three rows of 62 make 3 * 62 + 4 = 190; six would make 376 and are held to 345, and the rest
  // scrolls.
  listHeight_ = rows ? std::min(static_cast<float>(rows) * row + 4, Most) : LeastList;
  // On phones the view also holds the switch and the file buttons, so it asks for the full height
  // however few rows there are.
  if (QueltPhoneSize::IsPhone()) listHeight_ = Most;
  Factory::Size(*scroll_, -1, listHeight_, 1);
  // Has the next late frame place the card at once, as its height may have changed.
  placeAgain_ = 0;
  ShowStatus();
}

void QueltSceneChangesPanel::AddRow(const Entry& entry) {
  // The id is copied, because the entries are built anew while the row still stands.
  Box& row = ListRow(*list_, "Row", RowHeight(), {this, [this, id = entry.Id] { Pick(id); }});
  Factory::Row(row, 12, {12, 6, 8, 8});
  Factory::Size(CreatorUI::Icon(row, IconOf(entry.Kind), 22, QueltSceneMarks::RoleOf(entry.Kind)), 22, 22, 0);
  Box& words = CreatorUI::Column(row, "Words", 2);
  // Without a least width of zero the column could not get narrower than its texts, and they would
  // not be shortened.
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  auto line = [&](std::string name, std::string_view text, TextRole role, ColorRole colour) {
    Label& label = CreatorUI::Words(words, text, role, colour);
    label.node().name = std::move(name);
    label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  };
  // Tells elements of the same name apart; a removed one is no longer there to have a number.
  const std::string number = entry.Made ? ObjectSelectorRegistry::NumberOf(entry.Made->node()) : "";
  line("Name",
       entry.Name.empty() ? QueltLoc::Get("scene.changes.unnamed") : QueltDefaultNames::Show(entry.Name) + number,
       TextRole::BodyStrong, ColorRole::TextPrimary);
  const std::string others = Others({entry});
  line("Detail", Detail(entry) + (others.empty() ? "" : "  ·  " + others), TextRole::Caption, ColorRole::TextSecondary);
  // The button keeps its own copy of the entry, with the saved record to go back to, and doesn't
  // depend on the list.
  CreatorUI::IconButton(row, "Undo", "undo", "scene.changes.undoOne",
                        Action<>([entry] { QueltSceneChanges::Revert({entry}).Forget(); }));
}

std::string QueltSceneChangesPanel::Detail(const Entry& entry) {
  if (entry.Kind != Kind::Changed)
    return QueltLoc::Get(entry.Kind == Kind::Added ? "scene.changes.added" : "scene.changes.removed");
  using Record = QueltObjectRecord;
  std::vector<std::string> words;
  auto add = [&](std::string word) {
    // Several groups can read the same, and each word is wanted once.
    if (std::ranges::find(words, word) == words.end()) words.push_back(std::move(word));
  };
  constexpr std::pair<int32_t, const char*> Flags[] = {
      {Record::Moved, "change.moved"},     {Record::Turned, "change.turned"},   {Record::Resized, "change.resized"},
      {Record::Renamed, "change.renamed"}, {Record::Physics, "change.physics"}, {Record::Solid, "change.solid"},
      {Record::Visible, "change.visible"}, {Record::Grab, "change.grab"},       {Record::Text, "change.text"},
      {Record::Light, "change.light"},     {Record::File, "change.file"}};
  // The words come in the order of this table, then those of the groups.
  for (const auto& [flag, key] : Flags) {
    if (entry.What & flag) add(QueltLoc::Get(key));
  }
  for (const std::string& group : entry.Keys) {
    const std::string key = "change." + group;
    // A group without a text of its own is made readable from its key.
    add(QueltLoc::Exists(key) ? QueltLoc::Get(key) : PlainWords(group));
  }
  std::string all;
  for (const std::string& word : words) all += (all.empty() ? "" : ", ") + word;
  if (all.empty()) return QueltLoc::Get("scene.changes.changed");
  // "moved, turned" becomes "Moved, turned". The size of the piece is used instead of 1, as the
  // first letter of a translated word can take several bytes.
  const std::string first = Text::Cut(all, 1);
  return Text::Upper(first) + all.substr(first.size());
}

void QueltSceneChangesPanel::ShowStatus() {
  const size_t count = Changes().Count();
  // A running save is told first, whatever the count, since the list may not have caught up with
  // it.
  const std::string said = Saving()     ? QueltLoc::Get("scene.saving")
                           : count == 0 ? QueltLoc::Get("scene.changes.allSaved")
                           : count == 1 ? QueltLoc::Get("scene.changes.one")
                                        : QueltLoc::Get("scene.changes.many", {count});
  // This runs four times a second, so texts, buttons and the switch are set only where they
  // differ.
  if (status_->text() != said) status_->SetText(said);
  Image& icon = *headIcon_->Get<Image>();
  icon.SetSprite(QueltIconSprites::Get(count ? "save" : "check_circle"));
  icon.SetColor(CreatorUI::C(count ? ColorRole::Warning : ColorRole::Success));
  for (auto* button : {&save_, &revert_}) {
    const bool usable = count && !Saving();
    if ((*button)->interactable() != usable) (*button)->SetInteractable(usable);
  }
  const bool saves = SceneSaver::Instance && SceneSaver::Instance->AutoSaves();
  if (auto_->isOn() != saves) {
    // Set quietly, because `changed` leads to AutoSave, which would hand the value to the saver
    // again and come back here. The look is therefore refreshed by hand.
    auto_->SetQuietly(saves);
    if (auto* look = auto_->node().Get<QueltSwitch>()) look->Refresh(false);
  }
}

void QueltSceneChangesPanel::Mark() {
  // Also called when the switch is turned, so marks vanish as soon as it is off, without closing
  // the panel.
  if (IsOpen() && show_->isOn())
    marks_->Show(Changes().Entries());
  else
    marks_->Clear();
}

// Above the bar, ending a little beside its chip, and always on the screen. In small windows its list is lower, so that
// the bars along the upper edge can be used.
void QueltSceneChangesPanel::Place() {
  constexpr float Beside = 40, Above = 12, Edge = 16, TopBars = 96, PhoneTop = 100, PhoneGrowth = 1.376f;
  Box* chip = EditBar::Find("SceneState");
  Box* bar = chip && chip->node().parent() ? chip->node().parent()->Get<Box>() : nullptr;
  Canvas* under = chip ? Canvas::Of(chip->node()) : nullptr;
  if (!bar || !under) return;
  auto pixel = [&](Vector3 corner) {
    // Corners on a canvas with a view have to be turned into pixels; without one they are taken as
    // pixels already.
    const Vector3 at = under->view() ? under->view()->ToScreen(corner) : corner;
    return Vector2{at.x, at.y};
  };
  Box& sheet = *node().Get<Box>();
  // Takes x from the chip and y from the bar, both brought into the measures of this canvas, which
  // may be scaled differently.
  const auto at = sheet.PointAt({pixel(chip->Corners()[2]).x, pixel(bar->Corners()[1]).y}, nullptr);
  if (!at) return;
  const Rect room = sheet.rect();
  // Measured from the lower edge of the sheet: with room.y at -540 and the bar's edge at -470 it
  // is 70 + 12 = 82.
  float bottom = at->y - room.y + Above;
  const bool phone = DeviceManager::IsMobile();
  // What the card needs around its list: the head, the status, the buttons and the gaps.
  const float besides = card_->height() - scroll_->Get<Box>()->height();
  const bool isAlone = RightEdge::HoldsOne() && !phone;  // it begins as high as others that stand there
  const float most = isAlone ? room.height : listHeight_;
  const auto fitting = [&](float top) {
    // With a height of 1080, a top of 96, a bottom of 82 and 300 besides, 602 are free, so a list
    // of 190 keeps its 190. The inner min keeps the bounds in order for a short list: one row
    // wants 66, which is less than LeastList.
    return std::clamp(room.height - top - bottom - besides, std::min(LeastList, listHeight_), most);
  };
  const float growth =
      phone ? std::clamp((room.height - PhoneTop - bottom) / (besides + fitting(PhoneTop)), 1.0f, PhoneGrowth) : 1;
  if (card_->node().localScale().x != growth) card_->node().SetLocalScale(One * growth);
  const float taken = RightEdge::Taken(), free = taken > 0 ? taken + RightEdge::AboveTools : Edge;
  // In the shared column it stands where the others do. Elsewhere it ends beside the chip, but
  // stops short of what stands on the right; the outer max comes last in force and keeps its left
  // edge 16 from the side.
  const float right = RightEdge::HoldsOne()
                          ? room.width - Quelt::UI::QueltSharedHud::Corner(0).x
                          : std::max(Width * growth + Edge, std::min(at->x - room.x + Beside, room.width - free));
  // Beside a wide list it would lie on the words in the middle that say that one edits.
  constexpr float ModeHalf = 72, ModeHeight = 38;
  if (!phone && right - Width < room.width / 2 + ModeHalf) bottom += ModeHeight;
  // `fitting` holds bottom by reference, so it already counts the lift made just above.
  Factory::Size(*scroll_, -1, fitting(phone ? PhoneTop : isAlone ? RightEdge::Top : TopBars));
  // Keeps the top of the card on the screen. If the card is taller than the room, as 640 in 600,
  // this would be -56; the max makes it 16, so the clamp below never gets a lower bound above its
  // upper one.
  const float highest = std::max(Edge, room.height - card_->height() * growth - Edge);
  card_->SetAnchoredPosition({right, std::clamp(bottom, Edge, highest)});
}

// ---- what it does

void QueltSceneChangesPanel::Pick(const std::string& id) {
  QueltEditTarget* target = QueltEditTarget::Find(id);
  // A removed element has no target, so a press on its row does nothing.
  if (!target || !target->IsEditable() || !QueltEditPresenter::Instance) return;
  auto& session = QueltEditPresenter::Instance->Session();
  // Selected first, since Focus is given no target of its own.
  session.Select(target, Clock::RealTime());
  session.Focus();
}

void QueltSceneChangesPanel::SaveAll() {
  // During a save this does nothing; SaveOrSay is the way that waits and saves once more.
  if (SceneSaver::Instance && !Saving()) SceneSaver::Instance->SaveNow().Forget();
}

void QueltSceneChangesPanel::SaveShortcut() { SaveOrSay().Forget(); }

void QueltSceneChangesPanel::AutoSave(bool on) {
  if (SceneSaver::Instance) SceneSaver::Instance->OnSetAutoSave(on);
  // Reads the setting back, so the switch goes off again where there is no saver to keep it.
  ShowStatus();
}

void QueltSceneChangesPanel::AskRevert() {
  // The routine runs on the panel, so there has to be one; with an empty list there is nothing to
  // ask.
  if (live_ && Changes().Count()) live_->Run(live_->Revert());
}

Routine QueltSceneChangesPanel::Revert() {
  const size_t count = Changes().Count();
  std::string message = count == 1 ? QueltLoc::Get("scene.revert.one") : QueltLoc::Get("scene.revert.body", {count});
  // Warns by name when changes of others would be taken back as well.
  if (const std::string others = Others(Changes().Entries()); !others.empty())
    message += " " + QueltLoc::Get("scene.revert.others", {others});
  if (co_await QueltPopup::Ask({.title = QueltLoc::Get("scene.revert.title"),
                                .message = message,
                                .confirm = QueltLoc::Get("scene.changes.revert"),
                                .cancel = QueltLoc::Get("common.cancel"),
                                .destructive = true}) != Answer::Yes)
    co_return;
  // The entries are read after the answer and handed over as a copy, because the list can be
  // rebuilt while the work goes on over several frames.
  co_await QueltSceneChanges::Revert(Changes().Entries());
}

void QueltSceneChangesPanel::AskLoad() {
  if (live_) live_->Run(live_->LoadSaved());
}

Routine QueltSceneChangesPanel::LoadSaved() {
  // The saver is looked for after the answer, as it may have gone while the question stood open.
  if (co_await QueltPopup::Ask({.title = QueltLoc::Get("scene.load.title"),
                                .message = QueltLoc::Get("scene.load.body"),
                                .confirm = QueltLoc::Get("scene.changes.load"),
                                .cancel = QueltLoc::Get("common.cancel"),
                                .destructive = true}) == Answer::Yes &&
      SceneSaver::Instance)
    co_await SceneSaver::Instance->LoadSaved();
}

void QueltSceneChangesPanel::AskClear() {
  if (live_) live_->Run(live_->Clear());
}

Routine QueltSceneChangesPanel::Clear() {
  // Any answer but Yes ends it here, before ClearAsked is raised.
  if (co_await QueltPopup::Ask({.title = QueltLoc::Get("scene.clear.title"),
                                .message = QueltLoc::Get("scene.clear.body"),
                                .confirm = QueltLoc::Get("scene.changes.clear"),
                                .cancel = QueltLoc::Get("common.cancel"),
                                .destructive = true}) != Answer::Yes)
    co_return;
  (*ClearAsked)();
  // The panel empties nothing itself but leaves that to whoever listens to ClearAsked; this is
  // shown right after the event was raised.
  QueltToasts::ShowKey("scene.clear.done");
}
