/*
 * Runs the window in which a player reads the notebook, documents and own notes, and from which
 * the other tools are started. One instance lives in the kept scene, and the static calls reach it
 * through instance_. Show makes the modal the first time, then Build draws head, tabs and page;
 * Refresh renews just the content of the page. News from QueltKit merely sets flags, and OnFrame
 * acts on them once nobody is typing or pressing. The chosen tab lies in tabNow, outside the
 * window, and BuildTabs puts it right before BuildPage reads it.
 */
#include "app/activity/kit/KitWindow.h"

#include "app/activity/kit/KitCalculator.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitDocuments.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltSessions.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int WindowOrder = CreatorUI::ModalOrder + 5;
constexpr size_t LongestNote = 4000;

// Outlives closing the window: opening it without naming a tab comes back to the one used last.
PerPerson<std::string> tabNow;

// People are told once in each scene who reads along.
std::string ToldKey() {
  // The scene's number is part of the key, so scene 42 has "quelt.kit.told.42" and another scene
  // asks anew. Offline, or online without a room, the number is 0 and one answer holds for all
  // such cases.
  const JoinedRoom* room = QueltCreatorNet::Online() ? HubRoom::Now().Here() : nullptr;
  return "quelt.kit.told." + std::to_string(room ? QueltSessions::SceneOf(room->name) : 0);
}

}  // namespace

void KitWindow::Boot() { Scenes::Kept().Add("QueltKitWindow").Add<KitWindow>(); }

void KitWindow::OnCreate() {
  instance_ = this;
  // Only a flag, so many changes within one frame cost one drawing, and none while the window is
  // closed.
  QueltKit::Changed->Listen(Action<>(this, [this] { changed_ = true; }));
  QueltKit::ToolsChanged->Listen(Action<>(this, [this] { toolsChanged_ = true; }));
  QueltKit::OpenAsked->Listen(Action<const std::string&>(&KitWindow::UseTool));
}

bool KitWindow::HasDocuments() { return KitDocuments::Any(); }
// Stricter than Open, which doesn't look at the edit mode.
bool KitWindow::CanOpen() { return !EditMode::IsOn() && (QueltKit::Available() || HasDocuments()); }

void KitWindow::Open(std::string tab) {
  if (instance_ && (QueltKit::Available() || HasDocuments())) instance_->Show(tab);
}

void KitWindow::Close() {
  if (IsOpen()) instance_->modal_->Show(false);
}

void KitWindow::Toggle() { IsOpen() ? Close() : Open(); }

// The camera, scanner and calculator have views of their own; anything else opens this window. A
// name that isn't known here leads to the notebook's tab.
void KitWindow::UseTool(const std::string& tool) {
  if (tool == KitSettings::Camera) return KitCamera::Open();
  if (tool == KitSettings::Scanner) return KitScanner::Open();
  if (tool == KitSettings::Calculator) return KitCalculator::Open();
  Open(tool == Documents ? Documents : NotebookTab);
}

void KitWindow::OnFrame() {
  // While somebody types or presses something, the page isn't built anew: it follows afterwards.
  if (!IsOpen() || Editing::EditTypingFocus::Active() || CreatorUI::InUse(*modal_->body)) return;
  // Nothing tells the window that documents came or went, so what was drawn is compared with what
  // is there now. Build takes down both flags, which is why a Refresh in the same frame isn't
  // needed. While the line above holds this back the flags stay up, so no change is lost.
  if (toolsChanged_ || documents_ != HasDocuments()) return Build();
  if (std::exchange(changed_, false)) Refresh();
}

// ---- the window

void KitWindow::Show(const std::string& tab) {
  if (!tab.empty()) *tabNow = tab;
  if (!modal_) {
    const bool phone = DeviceManager::IsMobile();
    modal_ = CreatorUI::MakeModal("QueltKit", "kit.title", phone ? 1040 : 1120, phone ? 570 : 700, true, WindowOrder);
    modal_->FillWindow();
    modal_->footer->node().SetActive(false);
    PlayPaper::Under(*modal_);
    modal_->InPlay();
    modal_->Closing.Listen(Action<>(&KitWindow::Close));
  }
  // The calculator is put away and the page drawn before the window shows, so it doesn't appear
  // with the content of last time.
  KitCalculator::Close();
  Build();
  modal_->Show(true);
  // Recorded after Build, because BuildTabs may have replaced the tab asked for by one that is
  // offered.
  QueltSessions::Record({.sys = "kit", .type = "open", .ref = *tabNow});
}

void KitWindow::Build() {
  changed_ = toolsChanged_ = false;
  documents_ = HasDocuments();
  // Let go before the body is cleared, as the notebook page lies within it. It stays null on other
  // tabs, and by that Refresh knows which page it has.
  notebook_ = nullptr;
  Box& body = *modal_->body;
  CreatorUI::Clear(body);
  // Comes before the tabs: on a phone BuildTabs looks at whether this line shows to decide if the
  // words in the head stay.
  modal_->Kicker(QueltKit::TeamBook() ? QueltLoc::Get("kit.kicker.team") : "");
  AddClosingKey();
  BuildTabs(body);
  BuildPrivacy(body);
  page_ = CreatorUI::Column(body, "Page", 8);
  Factory::Size(*page_, -1, -1, 1, 1);
  BuildPage();
}

// On a phone they take the place of the title, and the page has the height.
Node& KitWindow::PlaceOfTabs(Node& body) {
  if (!UI::QueltPhoneSize::IsPhone()) return body;
  Node& head = modal_->head->node();
  // An earlier drawing may have hidden title and words in favour of the tabs. They are brought
  // back first, since this time there may be no row of tabs to take their place.
  modal_->title->node().SetActive(true);
  head.Child("Words")->SetActive(true);
  // The head isn't part of the body that Build clears, so the row of the last drawing is still
  // there and has to be emptied here.
  if (Node* old = head.Child("InHead")) {
    CreatorUI::Clear(*old);
    return *old;
  }
  Box& place = CreatorUI::Row(head, "InHead", 0);
  Factory::Size(place, -1, -1, 1);
  place.node().SetIndex(1);  // a line about the team's book stays before it
  return place.node();
}

void KitWindow::BuildTabs(Node& body) {
  Node& place = PlaceOfTabs(body);
  struct Tab {
    const char *id, *key, *icon;
    bool offered;
  };
  const bool notebook = QueltKit::HasTool(KitSettings::Notebook);
  const Tab all[] = {{NotebookTab, "kit.tab.notebook", "description", notebook},
                     {Documents, "kit.tab.documents", "folder_open", documents_},
                     {Notes, "kit.tab.notes", "sticky_note_2", notebook}};
  std::vector<Tab> tabs;
  std::ranges::copy_if(all, std::back_inserter(tabs), &Tab::offered);
  // A tab that is no longer offered gives way to the first that is. If the notebook is taken away
  // while somebody reads notes, and there are documents, they land on the documents. With no tab
  // on offer the choice is left as it was.
  if (!tabs.empty() && !std::ranges::count(tabs, *tabNow, &Tab::id)) *tabNow = tabs.front().id;
  // Must follow the line above, which needs the single tab to set tabNow. The row itself may still
  // come, for the tools alone.
  if (tabs.size() == 1) tabs.clear();  // nothing to choose
  const std::array tools{KitSettings::Camera, KitSettings::Scanner, KitSettings::Calculator};
  if (tabs.empty() && std::ranges::none_of(tools, [](const char* tool) { return QueltKit::HasTool(tool); })) return;
  Box& row = CreatorUI::Row(place, "Tabs", 8, 44);
  Factory::Size(row, -1, -1, 1);
  if (UI::QueltPhoneSize::IsPhone()) {
    modal_->title->node().SetActive(false);
    modal_->head->node().Child("Words")->SetActive(modal_->kicker->node().active());
  }
  for (const Tab& tab : tabs) {
    QueltButton& button = CreatorUI::Button(row, tab.key, ButtonVariant::Ghost, tab.icon, {this, [this, id = tab.id] {
                                                                                             *tabNow = id;
                                                                                             Build();
                                                                                           }});
    button.node().name = std::string("Tab_") + tab.id;
    UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Tab);
    button.SetSelected(*tabNow == tab.id);
  }
  CreatorUI::Spring(row);
  for (const char* tool : tools) {
    if (QueltKit::HasTool(tool)) BuildTool(row, tool);
  }
  // The words begin and end where the page does.
  const Node& first = *row.node().children().front();
  Node& last = *row.node().children().back();
  // Pulls the row out by the first button's own padding: with 12 on its left the row gets -12, and
  // the word stands flush with the page. The spring is always in the row, so it has a first and a
  // last child; if the spring itself is at one end, it isn't a button and nothing is moved there.
  if (first.Get<Button>()) row.node().Get<RowLayout>()->SetPadding({-first.Get<RowLayout>()->padding().left, 0, 0, 0});
  if (last.Get<Button>()) last.Get<RowLayout>()->SetPadding({last.Get<RowLayout>()->padding().left, 0, 0, 0});
}

// Beside the button that does the same.
void KitWindow::AddClosingKey() {
  Node& head = modal_->head->node();
  // The head outlasts Build, so without this a second line would join the first with each drawing.
  // It goes before the devices are asked, so no old one stays behind.
  if (Node* key = head.Child("ClosingKey")) DestroyNow(*key);
  if (DeviceManager::IsMobile() || DeviceManager::IsHeadset()) return;
  UI::KeyLine& key = UI::KeyLine::Add(head, "ClosingKey", TextRole::Caption, ColorRole::TextMuted);
  key.Say("kit.closeKey", {KitParts::KeyName()});
  Factory::Size(key, -1, 22);
  // Taking the index of the closing button puts the line directly before it.
  key.node().SetIndex(modal_->close->node().index());
}

void KitWindow::BuildTool(Node& row, const std::string& tool) {
  QueltButton& button =
      CreatorUI::Button(row, "kit.tool." + tool, ButtonVariant::Secondary, QueltKit::IconOf(tool),
                        {this, [tool] { UseTool(tool); }}, ControlSize::Medium, "kit.tool." + tool + ".tip");
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Filter);  // what one reads there comes first
  button.node().name = "Tool_" + tool;
}

void KitWindow::BuildPrivacy(Node& body) {
  // Stays until the person presses the button, which stores 1 under this scene's key and draws the
  // window without the card. Without a notebook there is nothing others could read along in.
  if (!QueltKit::HasTool(KitSettings::Notebook) || PersonMemory::Int(ToldKey())) return;
  const float edge = UI::QueltPhoneSize::IsPhone() ? 6 : 0;  // around a button that is as high as a finger needs
  Box& card = CreatorUI::Card(body, "Privacy", ColorRole::SurfaceSunken, 10, edge, 0);
  Box& row = CreatorUI::Row(card, "Row", 10, 40);
  row.node().Get<RowLayout>()->SetPadding({14, 8, 0, 0});
  CreatorUI::Icon(row, "visibility", 20, ColorRole::Accent);
  Label& words =
      CreatorUI::Label(row, "kit.privacy", TextRole::BodySmall, ColorRole::TextSecondary, {QueltPlayers::HostWord()});
  Factory::Size(words.SetWrap(true), 10, 22, 1);
  CreatorUI::Button(row, "kit.privacy.ok", ButtonVariant::Ghost, "",
                    {this,
                     [this] {
                       PersonMemory::SetInt(ToldKey(), 1);
                       Build();
                     }},
                    ControlSize::Small);
}

void KitWindow::BuildPage() {
  if (*tabNow == Documents && documents_)
    KitDocuments::Show(*page_);
  else if (*tabNow == Notes)
    BuildNotes(*page_);
  else
    notebook_ = Make<KitNotebookPage>(*page_);
}

void KitWindow::Refresh() {
  if (notebook_) return notebook_->Refresh();
  if (*tabNow != Notes || !notes_) return;
  const ScrollView* list = notes_->Above<ScrollView>();
  // Read before the page is cleared, because the old list goes with it. A list that fits has no
  // place worth keeping and gets the fixed one, 0 and 1.
  const Vector2 place = list && list->Overflow().y > 0 ? list->position() : Vector2{0, 1};
  CreatorUI::Clear(*page_);
  BuildNotes(*page_);
  // BuildNotes has set notes_ to the new content, so this finds the new scroll view and not the
  // old one.
  if (ScrollView* now = notes_->Above<ScrollView>()) now->SetPosition(place);
}

// ---- notes of one's own

void KitWindow::BuildNotes(Node& page) {
  Box& head = CreatorUI::Row(page, "NotesHead", 8, 40);
  CreatorUI::Hint(head, "kit.notes.hint", {QueltPlayers::HostWord()});
  CreatorUI::Spring(head);
  CreatorUI::Button(head, "kit.notes.new", ButtonVariant::Primary, "add", {this, &KitWindow::AddNote}).node().name =
      "NewNote";
  const CreatorUI::List list = CreatorUI::Scroll(page, "Notes");
  Factory::Size(list.view, -1, -1, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetSpacing(10).SetPadding({0, 0, 0, 12});
  notes_ = list.content.node();
  std::vector<NoteText> notes;
  // Notes that belong to a clue are left out here. So are empty ones, except the one just made,
  // which would otherwise not appear for its first word to be typed.
  std::ranges::copy_if(QueltKit::Book().notes, std::back_inserter(notes), [&](const NoteText& note) {
    return note.clue.empty() && (!note.text.empty() || note.id == newNote_);
  });
  // Newest first; notes of the same time keep their order from the book, so they don't change
  // places between drawings.
  std::ranges::stable_sort(notes, std::greater(), &NoteText::at);
  if (notes.empty()) CreatorUI::EmptyState(*notes_, "sticky_note_2", "kit.notes.empty", "kit.notes.empty.line", 320);
  for (const NoteText& note : notes) BuildNote(*notes_, note);
}

void KitWindow::BuildNote(Node& list, const NoteText& note) {
  Box& card = CreatorUI::Card(list, "Note_" + note.id, ColorRole::SurfaceSunken, 12, 12, 6);
  Box& top = CreatorUI::Row(card, "Top", 8, 26);
  CreatorUI::Words(top, QueltKit::Clock(note.at), TextRole::Caption, ColorRole::TextMuted);
  CreatorUI::Spring(top);
  CreatorUI::IconButton(top, "Delete", "delete", "kit.notes.delete.tip",
                        {this,
                         [this, id = note.id] {
                           // Deletes by a copied id, since the note itself is a copy that ends
                           // with BuildNotes.
                           QueltKit::DeleteNote(id);
                           Refresh();
                         }},
                        ControlSize::Small);
  TextField& field = CreatorUI::Area(
      card, "kit.notes.placeholder", note.text,
      Action<const std::string&>(this, [id = note.id](const std::string& typed) { QueltKit::WriteNote(id, typed); }),
      90);
  field.limit = LongestNote;
  if (newNote_ == note.id) field.StartTyping();
}

void KitWindow::AddNote() {
  // The empty note is written at once to get an id, and newNote_ holds that id just for this one
  // drawing: it lets the note through the filter and starts typing in its field. Cleared
  // afterwards, so later drawings don't pull the typing back there, and a note left empty is no
  // longer listed.
  newNote_ = QueltKit::WriteNote("", "").id;
  Refresh();
  newNote_.clear();
}

}  // namespace Quelt::Creator
