/*
 * Runs the library window: navigation at the left, and a page that the chosen section fills. The
 * sections stand in a list shared by the static calls; the window is made at the first Open, its
 * panels at the first Show. Open tells the sections that the window opens, Show picks one, and
 * FillPage has it build its list or editor. Around that, SetHeadAside moves the window's head out
 * of the page's way, and a CloseGap at the end of an editor's head keeps room for it.
 */
#include "app/making/documents/QueltLibrary.h"

#include <set>

#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/making/documents/DocumentKinds.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/QueltEditRail.h"
#include "base/Only.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Vector2 WindowSize{1560, 900}, OnPhone{1340, 700};  // there it is larger on the screen

// At the end of a page's head: as wide as what the window has there, such as its cross and a way back.
class KeepsOffHead final : public Component {
 public:
  Ref<Box> head;
  float least = 0;
  void OnLateFrame() override {
    // The head lies over the page while SetHeadAside has taken it out of the layout; otherwise it
    // has its own place there, and the least width is enough.
    const bool liesThere = head && head->node().Need<LayoutSize>().ignored();
    const float wide = liesThere ? std::max(head->width(), least) : least;
    // Written when the width changes, so that a new layout isn't asked for in each frame.
    if (std::exchange(wide_, wide) != wide) Factory::Size(node(), wide, 10, 0, 0);
  }

 private:
  float wide_ = 0;
};

PerRun<std::vector<QueltLibrary::Section>> sections;
PerRun<std::set<std::string, std::less<>>> withTool;  // sections that have a tool of their own
Only<QueltLibrary> window;

}  // namespace

size_t QueltLibrary::Place(std::string_view id) {
  // An id that isn't among the kinds gets the length of the table, so it sorts after those that
  // are.
  return static_cast<size_t>(std::ranges::find(DocumentKinds, id, &DocumentKind::id) - DocumentKinds);
}

void QueltLibrary::Register(Section section) {
  std::erase_if(*sections, [&](const Section& known) { return known->Id() == section->Id(); });
  sections->push_back(std::move(section));
  // Stable, so sections outside the table stay in the order in which they were registered.
  std::ranges::stable_sort(*sections, {}, [](const Section& one) { return Place(one->Id()); });
}

ILibrarySection* QueltLibrary::Find(std::string_view id) {
  auto found = std::ranges::find(*sections, id, [](const Section& one) { return one->Id(); });
  return found == sections->end() ? nullptr : found->Get();
}

// ---- from outside

bool QueltLibrary::IsOpen() { return window && window->modal_ && window->modal_->IsShown(); }
bool QueltLibrary::IsOpenOn(std::string_view section) { return IsOpen() && window->current_ == section; }

void QueltLibrary::Open(std::string_view section) {
  if (!window) window = Scenes::Kept().Add("QueltLibrary").Add<QueltLibrary>();
  // If the window is open already, this merely changes the section.
  if (!IsOpen()) {
    QueltOrganizer::Refresh();
    // Goes over a copy, so that a section can register another one in its call without breaking
    // the loop.
    for (const Section& one : std::vector(*sections)) one->Opened();
  }
  window->Show(section);
}

void QueltLibrary::OpenNew(std::string_view section) {
  Open(section);
  if (ILibrarySection* found = Find(section)) found->AskNew();
}

void QueltLibrary::Close() {
  if (window && window->modal_) window->modal_->Show(false);
  // Each section is told, not just the shown one, and Closed is heard after that.
  for (const Section& section : std::vector(*sections)) section->Leaving();
  (*Closed)();
}

void QueltLibrary::BackToRoom() {
  // The editors go first; Close then hides the window and tells the sections that they leave.
  for (const Section& section : std::vector(*sections)) section->CloseStudio();
  Close();
}

// The answer with the list may come while somebody presses "New".
void QueltLibrary::Refresh() {
  // Nothing is lost while the window is closed: Show fills the page anew at the next Open.
  if (IsOpen()) CreatorUI::Refill(*window->page_, {window.Get(), &QueltLibrary::FillPage});
}

void QueltLibrary::CloseGap(Node& head) {
  const float least = UI::QueltPhoneSize::IsPhone() ? 70 : 40;
  Box& gap = Factory::Rect(head, "CloseGap");
  Factory::Size(gap, least, 10, 0, 0);
  gap.node().Add<KeepsOffHead>([&](KeepsOffHead& made) {
    // Without a window the head stays empty, and the gap keeps its least width.
    if (window && window->modal_) made.head = *window->modal_->head;
    made.least = least;
  });
}

void QueltLibrary::Boot() {
  // It isn't lit for a section with a tool of its own, or two tools would be lit for one window.
  QueltEditRail::Add({.id = "library",
                      .group = RoomTool::Group::Content,
                      .order = 1,
                      .icon = "folder_open",
                      .label = "library.title",
                      .press = [] { Open(); },
                      .close = &QueltLibrary::Close,
                      .lit = [] { return IsOpen() && !withTool->contains(window->current_); }});
}

// The window counts as one tool at a time: of two that are open, the rail closes one.
void QueltLibrary::AddTool(const ILibrarySection& section, RoomTool::Group group, int order,
                           std::function<int()> number) {
  // A copy, since the actions below outlive this call and the section may be replaced by then.
  const std::string id(section.Id());
  withTool->insert(id);
  QueltEditRail::Add({.id = id,
                      .group = group,
                      .order = order,
                      .icon = std::string(section.Icon()),
                      .label = std::string(section.TitleKey()),
                      .press = [id] { Open(id); },
                      .close = &QueltLibrary::Close,
                      .lit = [id] { return IsOpenOn(id); },
                      .number = std::move(number)});
}

void QueltLibrary::OnDestroy() {
  for (const Section& section : *sections) section->Leaving();
}

// ---- the window

void QueltLibrary::BuildWindow() {
  const bool isMobile = DeviceManager::IsMobile();
  const Vector2 size = isMobile ? OnPhone : WindowSize;
  modal_ = CreatorUI::MakeModal("QueltLibrary", "library.title", size.x, size.y);
  modal_->Closing.Listen(Action<>(&QueltLibrary::Close));
  modal_->FillWindow();
  FitsContent::Not(*modal_);  // its kinds stay under the pointer, whatever they hold
  modal_->footer->node().SetActive(false);
  Node& body = modal_->body->node();
  Factory::Row(body, 24, {}, Align::UpperLeft).SetExpand(false, true);
  navigation_ = CreatorUI::Column(body, "Sections", 6);
  Factory::Size(*navigation_, UI::QueltPhoneSize::IsPhone() ? 240 : isMobile ? 180 : 230, -1, 0, 1);
  page_ = CreatorUI::Column(body, "Page", 16);
  Factory::Size(*page_, 10, -1, 1, 1);
  auto& title = *modal_->title->node().Get<UI::QueltThemedText>();  // that of the page leads
  title.role = TextRole::Subheading;
  title.SetColor(ColorRole::TextSecondary);
  QueltLoc::Changed().Listen(this, [this] {  // cards and filters are written once
    // An open editor is left as it is; a refresh would build the page again under somebody's work.
    if (!Find(current_)->InStudio()) Refresh();
  });
}

void QueltLibrary::Show(std::string_view wanted) {
  if (!modal_) BuildWindow();
  if (sections->empty()) return;
  ILibrarySection* found = Find(wanted);
  if (!found) found = Find(current_);
  // The wanted one, else the one shown last, else the first of the list. So Open() without a name
  // begins at the first section and later returns to where one was.
  const Section section = found ? Section(found) : sections->front();
  // From here on `wanted` isn't read: it may point into the id that a navigation button keeps, and
  // FillNavigation removes those buttons.
  current_ = section->Id();
  FillNavigation();
  CreatorUI::Clear(*page_);
  FillPage();
  modal_->Show(true);
}

void QueltLibrary::FillPage() {
  const Section section(Find(current_));
  const auto makeRoom = [&] {
    navigation_->node().SetActive(!section->InStudio());
    SetHeadAside(section->InStudio() || UI::QueltPhoneSize::IsPhone());
  };
  makeRoom();  // a list comes back to its place only at its own width
  section->Build(*page_);
  // Build can open or leave an editor, so the room is settled again by what holds now.
  makeRoom();
  const Node* row = UI::QueltPhoneSize::IsPhone() ? page_->node().Child("Head") : nullptr;
  if (!row) return;
  // There, the cross stands in line with the buttons of the page.
  Box& head = *modal_->head;
  const Padding& around = modal_->card->node().Get<ColumnLayout>()->padding();
  // Half the difference in height brings their middles level: a row of 60 and a head of 44 give 8,
  // so the head goes 8 lower.
  const float lower = (Layout::Preferred(*row->Get<Box>(), 1) - head.height()) / 2;
  head.SetAnchoredPosition({-around.right, -around.top - lower});
}

void QueltLibrary::FillNavigation() {
  constexpr float RowInset = 12;
  // The cards are made anew at each Show, since the look of the chosen one is set while they are
  // built.
  CreatorUI::Clear(*navigation_);
  if (UI::QueltPhoneSize::IsPhone())  // the window has no other title there: its list begins at the top
    Factory::Size(CreatorUI::Label(*navigation_, "library.title", TextRole::Title), -1, 48, 1);
  else
    CreatorUI::Overline(*navigation_, "library.kinds");
  UI::RowsInLine(*navigation_, RowInset);
  for (const Section& section : *sections) {
    const bool selected = section->Id() == current_;
    Box& card =
        CreatorUI::Card(*navigation_, "Section_" + std::string(section->Id()), ColorRole::Transparent, 10, 10, 0);
    Factory::Row(card, 10, {RowInset, RowInset, 8, 8});
    Factory::Size(card, -1, 44, 1);
    CreatorUI::Icon(card, section->Icon(), 20, selected ? ColorRole::Accent : ColorRole::TextSecondary);
    Factory::Size(CreatorUI::Label(card, section->TitleKey(), TextRole::BodyStrong,
                                   selected ? ColorRole::TextPrimary : ColorRole::TextSecondary),
                  -1, 24, 1);
    if (selected) ShowChosen(card);
    ::Button& button = card.node().Add<::Button>([&](::Button& made) {
      made.target = card.node().Get<Image>();
      made.tinted = false;
    });
    // Keeps the id and not the section, as another may have taken its place by the time of the
    // press.
    button.clicked.Listen(this, [this, id = std::string(section->Id())] { Show(id); });
  }
  CreatorUI::Spring(*navigation_);
}

// Beside an editor, and on phones, only the close button is left of the head, where it was.
void QueltLibrary::SetHeadAside(bool aside) {
  // The title is hidden just while the head is aside, so it tells whether there is anything to do.
  // FillPage can therefore call this twice in a row.
  if (modal_->title->node().active() != aside) return;
  Box& head = *modal_->head;
  // Measured while the title still counts, so that the head keeps its height once the title is
  // gone.
  const float height = Layout::Preferred(head, 1);
  modal_->title->node().SetActive(!aside);
  head.node().Need<LayoutSize>().SetIgnored(aside);
  // Outside of the column the head gets no width from it, so it shrinks to what is left inside.
  head.node().Need<ContentFitter>().SetWidth(aside ? ContentFitter::Preferred : ContentFitter::Free);
  // In the column the order of the children counts again: as the first one, the head is at the
  // top.
  if (!aside) return head.node().SetIndex(0);
  const Padding& around = modal_->card->node().Get<ColumnLayout>()->padding();
  // Held at the card's top right corner and moved in by the padding, which is where the column had
  // its end.
  head.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({Layout::Preferred(head, 0), height});
  head.SetAnchoredPosition({-around.right, -around.top});
  head.node().SetIndex(head.node().parent()->children().size() - 1);  // over the editor
}

}  // namespace Quelt::Creator
