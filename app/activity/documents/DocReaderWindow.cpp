// What the reader's window consists of.
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/DocPaper.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocRecording.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/panels/ViewingFrame.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/documents/LazyGrid.h"
#include "app/space/media/PdfControls.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int WindowOrder = 29008;
constexpr float SectionsWidth = 250;

}  // namespace

// Builds the window from the outside in: the modal has to exist first, as the tools go into its
// head, the page into its body and the buttons into its footer. BuildPage and BuildFooter also
// fill paper_ and recording_, which the listeners use later without asking whether they are there.
void DocReader::BuildWindow() {
  const bool phone = DeviceManager::IsMobile();
  modal_ = CreatorUI::MakeModal("QueltDocReader", "", phone ? 1180 : 1080, phone ? 700 : 720, true, WindowOrder);
  modal_->FillWindow();
  FitsContent::Not(*modal_);
  modal_->InPlay();
  modal_->Closing.Listen(Action<>(&DocReader::Close));
  BuildTools();
  BuildPage();
  BuildFooter();
  ViewingFrame::On(*modal_);
  // A dialogue that starts silences the recording. Pause keeps the place it had reached, so Play
  // goes on from there afterwards.
  QueltDialogues::Started->Listen(Action<DialogueRun&>(this, [this](DialogueRun&) { recording_->Pause(); }));
}

void DocReader::BuildTools() {
  Box& tools = CreatorUI::Row(*modal_->head, "Tools", 8, 40, Align::MiddleRight);
  Factory::Size(tools, -1, 40, 0);
  tools.node().SetIndex(1);  // after the title
  TextField& search = CreatorUI::Field(tools, "docs.reader.search", "",
                                       {this,
                                        [this](const std::string& words) {
                                          // Find takes the words first, since both ways on show
                                          // its result. With a document, the page is drawn again
                                          // and goes to the mark; without one there is no page to
                                          // draw, and only the count and the arrows are brought up
                                          // to date.
                                          Find(words);
                                          view_ ? Draw(DocPaper::AtMark) : ShowMatches();
                                        }},
                                       DeviceManager::IsMobile() ? 200 : 260);
  CreatorUI::FieldBoxOf(search).name = "Search";
  ShowItSearches(search);
  searchField_ = search;
  ::Label& matches = CreatorUI::Words(tools, "", TextRole::Caption, ColorRole::TextSecondary);
  matches.SetWrap(false).SetAlign(AlignX::Left, AlignY::Middle);
  matchLabel_ = matches;
  // Both arrows are shown or hidden by ShowMatches, which goes by the length of the search and not
  // by whether anything was found.
  beforeMatch_ = CreatorUI::IconButton(tools, "PrevMatch", "chevron_left", "docs.reader.prevMatch.tip",
                                       {this, [this] { StepMatch(-1); }}, ControlSize::Small);
  nextMatch_ = CreatorUI::IconButton(tools, "NextMatch", "chevron_right", "docs.reader.nextMatch.tip",
                                     {this, [this] { StepMatch(1); }}, ControlSize::Small);
  keep_ = CreatorUI::IconButton(tools, "Keep", "flag", "docs.reader.keep.tip",
                                {this,
                                 [this] {
                                   // Asked again at the press: the button is shown or hidden only
                                   // when ShowProgress runs, and Keep may have been emptied since.
                                   if (*Keep && view_) (*Keep)(reference_, page_);
                                 }},
                                ControlSize::Small, ButtonVariant::Secondary);
}

void DocReader::BuildPage() {
  Box& row = CreatorUI::Row(*modal_->body, "Body", 16, -1, Align::UpperLeft);
  Factory::Size(row, -1, -1, 1, 1);
  row.node().Get<RowLayout>()->SetExpand(false, true);
  // On mobile devices there is no list, and sections_ stays empty. ShowSections relies on that and
  // returns at once.
  if (!DeviceManager::IsMobile()) {
    Box& sections = CreatorUI::Column(row, "Sections", 6);
    Factory::Size(sections, SectionsWidth, -1, 0, 1);
    CreatorUI::Overline(sections, "docs.reader.sections");
    UI::RowsInLine(sections, 8);
    sections_ = sections;
  }
  DocPaper& paper = DocPaper::Build(row);
  // A swipe takes the same way as the buttons in the footer: its step is added to page_, and Turn
  // gets the sum. The range isn't checked at either place.
  paper.Swiped.Listen(Action<int>(this, [this](int step) { Turn(page_ + step); }));
  paper_ = paper;
}

// Short enough to stand in the head on phones: the page has the height to itself.
void DocReader::BuildFooter() {
  Node& footer = modal_->footer->node();
  const auto button = [&](const char* name, std::string_view icon, const char* tip, const Action<>& press) {
    // A finger aims at its ground.
    const auto look = DeviceManager::IsMobile() ? ButtonVariant::Secondary : ButtonVariant::Icon;
    return Ref(CreatorUI::IconButton(footer, name, icon, tip, press, ControlSize::Medium, look));
  };
  // The one step decides both the sign on the button and the page it leads to, so the two can't
  // disagree. page_ is read at the press, not when the button is built.
  const auto turn = [&](const char* name, const char* tip, int step) {
    return button(name, PdfControls::Sign(step > 0), tip, {this, [this, step] { Turn(page_ + step); }});
  };
  before_ = turn("Prev", "docs.reader.prev.tip", -1);
  ::Label& page = CreatorUI::Words(footer, "", TextRole::BodyStrong);
  page.SetAlign(AlignX::Center, AlignY::Middle).SetWrap(false);
  Factory::Size(page, 90, 24, 0);
  pageLabel_ = page;
  after_ = turn("Next", "docs.reader.next.tip", 1);
  // The sound comes from a source on the reader's own node, not on the strip; the recording gets
  // it handed in and only holds a reference.
  recording_ = DocRecording::Build(footer, node().Need<SoundSource>());
  CreatorUI::Spring(footer);
  // As factors, 0.8 and 1.25 cancel out (0.8 × 1.25 = 1): a press on one button undoes a press on
  // the other, as long as no limit of the zoom is hit.
  button("ZoomOut", "remove", "docs.reader.zoomOut.tip", {this, [this] { paper_->ZoomAt(0.8f); }});
  ::Label& zoom = CreatorUI::Words(footer, "", TextRole::BodySmall, ColorRole::TextSecondary);
  zoom.SetAlign(AlignX::Center, AlignY::Middle).SetEvenDigits(true).SetWrap(false);
  Factory::Size(zoom, 56, 22, 0);
  zoomLabel_ = zoom;
  // The label has just been made and is empty, so the zoom that it was last known to show is
  // forgotten with it.
  shownZoom_ = 0;
  button("ZoomIn", "add", "docs.reader.zoomIn.tip", {this, [this] { paper_->ZoomAt(1.25f); }});
  // From here on, readLabel_ and readBar_ belong together: both are built or neither. ShowProgress
  // asks only for the bar before it uses both.
  if (UI::QueltPhoneSize::IsPhone()) return;  // the line above the title says how much is read
  CreatorUI::Spring(footer);
  ::Label& read = CreatorUI::Words(footer, "", TextRole::BodySmall, ColorRole::TextSecondary);
  read.SetAlign(AlignX::Right, AlignY::Middle).SetWrap(false);
  Factory::Size(read, DeviceManager::IsMobile() ? 110 : 90, 22, 0);
  readLabel_ = read;
  readBar_ = UI::ProgressBar::Add(footer, "ReadBar");
  Factory::Size(*readBar_, 140, -1, 0);
}

// ---- what changes

void DocReader::ShowSections() {
  if (!sections_ || !view_) return;
  sections_->node().SetActive(view_->sections.size() > 1);
  // Leaves before listed_ changes, so that it still names the document whose buttons exist. Going
  // from a long document to one with a single section and back finds the old list fitting and
  // merely shows it again.
  if (view_->sections.size() < 2) return;
  // If the list has the same sections, only their looks change. A long document has hundreds.
  const bool same = listed_ && listed_->reference == view_->reference && sectionGrid_ &&
                    listed_->sections.size() == view_->sections.size();
  listed_ = view_;
  if (same) {
    for (size_t i = 0; i < view_->sections.size(); ++i) {
      // The grid builds bit by bit, so an index may have no card yet. Such a button is skipped
      // here and gets its look when it is built, from the function handed to the grid below.
      Node* place = sectionGrid_->CardOf(i);
      if (place) StyleSection(view_->sections[i], *place->children()[0]->Get<QueltButton>());
    }
    return;
  }
  // Removed at once, because the new list gets the same name: with both there, the next search for
  // "List" could find the old one.
  if (Node* old = sections_->node().Child("List")) DestroyNow(*old);
  CreatorUI::List list = CreatorUI::Scroll(sections_->node(), "List");
  Factory::Size(list.view, -1, -1, 1, 1);
  // It goes on building while the window closes.
  sectionGrid_ = LazyGrid::Build(list.content, "Buttons", list.view, {SectionsWidth - 14, 36}, 4,
                                 view_->sections.size(), [this, view = view_](Node& place, size_t i) -> Box& {
                                   // view was taken when the grid was set up. The index therefore
                                   // fits these sections even if the reader has gone on to another
                                   // document before the last button is built.
                                   const DocSection& section = view->sections[i];
                                   QueltButton& button = CreatorUI::Button(
                                       place, "", ButtonVariant::Ghost, "trip_origin",
                                       {this, [this, page = section.page, top = section.top] { Turn(page, top); }},
                                       ControlSize::Small);
                                   button.node().name = "Section_" + section.id;
                                   UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Row);
                                   LeftAligned(button, section.title);
                                   StyleSection(section, button);
                                   return *button.node().Get<Box>();
                                 });
}

// Gives a button the state that changes while one reads; its title and its target stay. Selection
// goes by page: if three sections start on page 4, all three are selected while page 4 is open. In
// a preview nothing counts as read.
void DocReader::StyleSection(const DocSection& section, UI::QueltButton& button) {
  button.SetSelected(section.page == page_);
  const bool read = !previewing_ && QueltDocs::Reading(reference_).HasRead(section.id);
  // Before a page that isn't read yet stands a point. As large as the tick, it would look like something to choose.
  Image* sign = button.ShowPicture(read ? "check_circle" : "trip_origin");
  if (sign) sign->node().SetLocalScale(One * (read ? 1 : 0.45f));
}

void DocReader::ShowProgress() {
  keep_->node().SetActive(bool(*Keep) && !previewing_);
  // A whole number of percent. At 40 the title's line and the label both tell it and the bar
  // stands at 0.4; at 0 the line names only the kind of document, and the bar is invisible. view_
  // must be set by now.
  const int share = previewing_ ? 0 : QueltDocs::ReadShare(reference_);
  const std::string said = share > 0 ? QueltLoc::Get("docs.reader.read", {static_cast<int64_t>(share)}) : "";
  modal_->Kicker(QueltLoc::Get(DocRef::KindKey(view_->isPdf)) + (said.empty() ? "" : "  ·  " + said));
  if (!readBar_) return;
  readLabel_->SetText(said);
  readBar_->node().Need<Group>().SetAlpha(share > 0);  // empty, it would tell nothing; its place stays
  readBar_->Set(static_cast<float>(share) / 100).SetRole(share < 100 ? ColorRole::TextSecondary : ColorRole::Success);
}

void DocReader::ShowMatches() {
  // A single letter isn't treated as a search yet: the arrows come with the second. The label
  // below goes by what was found instead.
  const bool searches = Text::Length(search_) >= ShortestSearch;
  beforeMatch_->node().SetActive(searches);
  nextMatch_->node().SetActive(searches);
  std::string said;
  if (matches_.empty()) {
    // Said only once the document's words are there. Before that, an empty result doesn't mean
    // that the words are missing from it.
    if (!search_.empty() && hasWords_) said = QueltLoc::Get("docs.reader.noMatch");
  } else {
    // matches_ holds pages, so this counts pages with a match, not the matches on them. With three
    // such pages and page 5 of 12 open, the label tells 3, then 5 and 12. view_ is read unchecked
    // here, so matches_ has to be empty whenever view_ is.
    const int count = static_cast<int>(matches_.size());
    said =
        QueltLoc::Get(QueltLoc::PluralKey("docs.reader.matches", count), {static_cast<int64_t>(count)}) + "  ·  " +
        QueltLoc::Get("docs.reader.pageShort", {static_cast<int64_t>(page_), static_cast<int64_t>(view_->PageCount())});
  }
  matchLabel_->SetText(said);
  // Measured after the text is set. Without a search the label takes no room; with one it takes at
  // least 150, so the arrows after it stay put while short texts change: 90 becomes 150, 180 stays
  // 180.
  Factory::Size(*matchLabel_, search_.empty() ? 0 : std::max(150.0f, matchLabel_->Preferred().x), 22, 0);
}

}  // namespace Quelt::Creator
