/*
 * Runs the one reader window: it opens a document, turns its pages, searches it and reports the
 * reading to QueltDocs. Open and Preview both reset the state through Begin; Open then loads the
 * view, while Preview already has it. Each opening and closing raises `opened_`, and coroutines
 * compare it after a wait so that an outdated load changes nothing. A PDF is shown before its
 * words have come, and `hasWords_` holds back searching and the counting of reading time until
 * then. Find only picks a page; its caller has to draw it.
 */
#include "app/activity/documents/DocReader.h"

#include "app/activity/documents/DocPaper.h"
#include "app/activity/documents/DocRecording.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/documents/LazyGrid.h"
#include "base/Only.h"
#include "base/Text.h"
#include "base/words/SearchText.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
Only<DocReader> reader;
}  // namespace

bool DocReader::IsOpen() { return reader && reader->modal_ && reader->modal_->IsShown(); }
std::string DocReader::Showing() { return IsOpen() ? reader->reference_ : ""; }

DocReader& DocReader::Instance() {
  if (!reader) reader = Scenes::Kept().Add("QueltDocReaderTicker").Add<DocReader>();
  return *reader;
}

// ---- opening and closing

void DocReader::Begin(const std::string& reference) {
  if (!modal_) BuildWindow();
  if (IsOpen() && view_ && !previewing_) QueltDocs::Flush();
  // Loads begun for the document before this one now count as outdated.
  ++opened_;
  reference_ = reference;
  // Without a view, OnFrame, Turn and Find do nothing until the new one is there.
  view_ = listed_ = nullptr;
  seen_.clear();
  matches_.clear();
  matchAt_ = 0;
  hasWords_ = false;
  paper_->StartOver();
  searchField_->SetQuietly(search_);
  // A document that failed to load may have left it hidden.
  modal_->footer->node().SetActive(true);
  modal_->Show(true);
}

void DocReader::Open(const std::string& reference, int page, Action<int> turned, const std::string& find) {
  if (reference.empty()) return;
  DocReader& self = Instance();
  self.turned_ = std::move(turned);
  self.search_ = Text::Trim(find);
  self.previewing_ = false;
  self.Begin(reference);
  self.recording_->Set("");
  // The name known so far; Load replaces it with the title of the view.
  self.modal_->title->SetText(QueltDocs::NameOf(reference));
  self.pageLabel_->SetText("");
  self.ShowMatches();
  self.Load(reference, page).Forget();
}

Task<> DocReader::Load(std::string reference, int page) {
  const int opened = opened_;
  const Task<DocPages::View> coming = DocPages::Load(reference, QueltLoc::Language());
  // A view from the cache is there at once, so the message doesn't flash up for it.
  if (!coming.Done()) paper_->Say("description", "docs.reader.loading", "docs.reader.loading.line");
  DocPages::View view;
  try {
    // If this throws, `view` stays null, and the failure is shown the same way as for a document
    // without pages.
    view = co_await coming;
  } catch (const std::exception& error) {
    Log::Warning("[Docs] " + reference + " could not be opened: " + error.what());
  }
  if (opened != opened_ || !IsOpen()) co_return;
  if (!view) {
    if (sections_) sections_->node().SetActive(false);
    modal_->footer->node().SetActive(false);  // there are no pages to turn
    co_return paper_->Say("warning", "docs.reader.failed", "docs.reader.failed.line");
  }
  view_ = view;
  // With 5 pages, a request for page 0 gives 1, and one for 99 gives 5.
  page_ = std::clamp(page, 1, view->PageCount());
  modal_->title->SetText(view->title);
  recording_->Set(view->sheet ? view->sheet->audio.value_or("") : "");
  QueltDocs::RaiseOpened(*view);
  hasWords_ = !view->isPdf;
  if (hasWords_ && !search_.empty()) Find(search_);  // it may have been typed meanwhile
  // Drawn after Find, which may have chosen another page. If nothing is marked, the page is seen
  // from its top.
  Draw(DocPaper::AtMark);
  if (!hasWords_) co_await LoadWords(view);
}

// The words of a long PDF come after its first page.
Task<> DocReader::LoadWords(DocPages::View view) {
  constexpr float TryAgain = 5;
  const int opened = opened_;
  DocPages::View whole;
  // Repeats only after an exception. An answer without a view also ends the loop, and the pages
  // shown so far stay.
  for (bool asked = false; !asked;) {
    try {
      whole = co_await DocPages::Load(view->reference, view->language, DocPages::Words);
      asked = true;
    } catch (const std::exception&) {  // the line is down
    }
    // The wait stands out here because C++ allows no co_await inside a catch block.
    if (!asked) co_await RealSeconds(TryAgain);
    // Tested after each round, so closing the window or opening another document also ends the
    // repeated attempts.
    if (opened != opened_ || !IsOpen()) co_return;
  }
  hasWords_ = true;
  if (whole) view_ = whole;
  if (search_.empty()) co_return;
  const int before = page_;
  Find(search_);
  // If the search stays on this page, only the matches are refreshed and the page isn't drawn
  // again under the reader's eyes.
  page_ == before ? ShowMatches() : Draw();
}

// Takes a finished view, so nothing is awaited and its words count as present. Previews raise no
// opened event, and OnFrame leaves before it counts reading time or reads keys.
void DocReader::Preview(const DocPages::View& view, int page) {
  if (!view) return;
  DocReader& self = Instance();
  self.turned_ = {};
  self.search_.clear();
  self.previewing_ = true;
  self.Begin(view->reference);
  self.view_ = view;
  self.hasWords_ = true;
  self.recording_->Set(view->sheet ? view->sheet->audio.value_or("") : "");
  self.page_ = std::clamp(page, 1, view->PageCount());
  self.modal_->title->SetText(view->title);
  self.Draw();
}

void DocReader::Close() {
  if (!IsOpen()) return;
  DocReader& self = *reader;
  self.recording_->Pause();
  self.modal_->Show(false);
  if (!self.previewing_) QueltDocs::Flush();
  self.view_ = self.listed_ = nullptr;
  self.turned_ = {};
  // A load that is still under way must not fill the closed window.
  ++self.opened_;
}

// ---- pages

void DocReader::Turn(int page, std::optional<float> from) {
  if (!view_) return;
  page = std::clamp(page, 1, view_->PageCount());
  // Also reached when one turns past either end, since the page was clamped. With `from` the page
  // is shown again at that place, as StepMatch needs when the only match is on this page.
  if (page == page_) {
    if (from) paper_->Show(view_, page_, search_, from);
    return;
  }
  page_ = page;
  Draw(from);
  QueltDocs::RaisePaged(reference_, page);
  if (turned_) turned_(page);
}

void DocReader::Draw(std::optional<float> from) {
  paper_->Show(view_, page_, search_, from);
  // The next page of a PDF is prepared ahead, so that turning to it need not wait.
  if (view_->isPdf && page_ < view_->PageCount()) DocPages::Prepare(view_, page_ + 1).Forget();
  pageLabel_->SetText(std::to_string(page_) + " / " + std::to_string(view_->PageCount()));
  before_->SetInteractable(page_ > 1);
  after_->SetInteractable(page_ < view_->PageCount());
  for (Node* turns : {&before_->node(), &pageLabel_->node(), &after_->node()}) turns->SetActive(view_->PageCount() > 1);
  ShowSections();
  ShowProgress();
  ShowMatches();
}

void DocReader::OnFrame() {
  if (!IsOpen() || !view_) return;
  if (const float zoom = paper_->zoom(); zoom != std::exchange(shownZoom_, zoom))
    zoomLabel_->SetText(UI::QueltNumbers::Percent(zoom));
  if (!Application::Now().focused || previewing_) return;
  // How long a page takes to read is known with its words.
  if (hasWords_) {
    // Taken before Tick and compared after it, so that sections and progress are rebuilt only when
    // they have changed, not in each frame.
    const int share = QueltDocs::ReadShare(reference_);
    const size_t read = QueltDocs::Reading(reference_).read.size();
    QueltDocs::Tick(*view_, page_, Clock::RealDelta(), seen_, paper_->SeenTo());
    if (!IsOpen() || !view_) return;  // somebody who heard of it has closed the window
    if (QueltDocs::Reading(reference_).read.size() != read) ShowSections();
    if (QueltDocs::ReadShare(reference_) != share) ShowProgress();
  }
  ReadKeys();
}

void DocReader::ReadKeys() {
  const auto* own = modal_->canvas->node().Get<UI::QueltHoldsFocus>();
  // Arrow keys belong to a text field while one types, and to another window if that holds the
  // focus.
  if (Editing::EditTypingFocus::Active() || UI::QueltHoldsFocus::Current() != own) return;
  if (Keyboard::Struck(Key::Right) || Keyboard::Struck(Key::PageDown)) Turn(page_ + 1);
  if (Keyboard::Struck(Key::Left) || Keyboard::Struck(Key::PageUp)) Turn(page_ - 1);
  // Down gives 1 and Up gives -1; both in one frame cancel out.
  if (const int way = Keyboard::Struck(Key::Down) - Keyboard::Struck(Key::Up)) paper_->Scroll(way);
}

// ---- searching

void DocReader::Find(const std::string& words) {
  search_ = Text::Trim(words);
  matches_.clear();
  matchAt_ = 0;
  if (!view_ || !hasWords_ || Text::Length(search_) < ShortestSearch) return;  // LoadWords looks for it then
  matches_ = PagesWith(search_);
  QueltDocs::RaiseSearch(reference_, search_, static_cast<int>(matches_.size()));
  if (matches_.empty()) return;
  // The first match from the current page on: with matches on 2, 5 and 9, page 4 leads to 5.
  // Behind the last match it starts again at the first.
  const auto next = std::ranges::lower_bound(matches_, page_);
  matchAt_ = next == matches_.end() ? 0 : static_cast<size_t>(next - matches_.begin());
  if (page_ == matches_[matchAt_]) return;
  // Set without drawing: Load and LoadWords look at `page_` afterwards and draw it.
  page_ = matches_[matchAt_];
  if (turned_) turned_(page_);
}

// A section may go on over several pages: words are found on the one where they stand.
std::vector<int> DocReader::PagesWith(const std::string& words) const {
  // Text and search words go through the same Key, so they are compared in one form. Pages are
  // added in rising order, which the binary search in Find depends on.
  const std::string key = SearchText::Key(words);
  std::vector<int> pages;
  for (int page = 1; page <= view_->PageCount(); ++page) {
    const auto at = static_cast<size_t>(page - 1);
    std::string text = view_->isPdf ? view_->sections[at].key : "";  // it has one for each page
    if (!view_->isPdf) {
      for (const SheetBlock* block : view_->sheetPages[at]) text += DocPages::WordsOf(*block, view_->language) + "\n";
      text = SearchText::Key(text);
    }
    if (SearchText::Holds(text, key)) pages.push_back(page);
  }
  return pages;
}

void DocReader::StepMatch(int step) {
  if (matches_.empty()) return;
  const int count = static_cast<int>(matches_.size());
  // Adding `count` keeps the remainder from being negative: one step back from the first of three
  // gives (0 - 1 + 3) % 3 = 2, the last.
  matchAt_ = static_cast<size_t>((static_cast<int>(matchAt_) + step + count) % count);
  Turn(matches_[matchAt_], DocPaper::AtMark);
}

}  // namespace Quelt::Creator
