/*
 * Shows the chapters from editing_ and writes each change straight back into it, followed by
 * Changed. Adding or removing a chapter or document also refreshes the library, as the cards have
 * to be built anew. What must outlast that lives in the section and not in the controls: the
 * scroll position, the chapter that gets a document, and whether a chapter was just added. A
 * document comes in through PickDocument, which has Offer show the Candidates; a press there ends
 * in Add.
 */
#include "app/activity/documents/DocsSection.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/KindLabel.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

// The editor of a knowledge base: its chapters side by side, each with the documents it lists.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// In the order of the dropdown's entries, whose index picks the value to store. Any stored value
// other than the second shows as the first.
constexpr std::array<const char*, 2> Scopes{"all", "titles"};
constexpr int PickerOrder = 29006;
constexpr float ChapterWidth = 270, WidestChapter = 360, OnPhones = 400;
float NarrowestChapter() { return UI::QueltPhoneSize::IsPhone() ? OnPhones : 220; }  // then they scroll

void AddKind(Node& row, std::string_view reference) {
  KindLabel::InRow(row, DocRef::KindKey(DocRef::IsPdf(reference)));
}

Box& LineCard(Node& parent, const char* name, float height, const Padding& padding) {
  Box& card = ListRow(parent, name);
  Factory::Row(card, 8, padding);
  Factory::Size(card, -1, -1, 1).SetMinHeight(height);
  return card;
}

}  // namespace

// Reference and label are taken by value, because the task outlasts the call. The card may have
// been rebuilt during the wait; then the label is gone and nothing is written.
Task<> DocsSection::ShowName(Ref<Label> label, std::string reference) {
  co_await QueltDocs::NameOfAsync(reference);
  if (label) label->SetText(QueltDocs::NameOf(reference));
}

void DocsSection::KnowledgeStudio(Node& page) {
  StudioHead(page);
  Box& options = CreatorUI::Row(page, "Options", 12, 40);
  FieldName(options, "docs.kb.search").SetWrap(false);
  CreatorUI::Dropdown(options, {QueltLoc::Get("docs.kb.search.all"), QueltLoc::Get("docs.kb.search.titles")},
                      editing_->search == Scopes[1],
                      {this,
                       [this](int chosen) {
                         editing_->search = Scopes[static_cast<size_t>(chosen)];
                         Changed();
                       }},
                      320);
  Label& hint = CreatorUI::Hint(options, "docs.kb.inScenes");
  hint.SetAlign(AlignX::Left, AlignY::Middle);
  Factory::Size(hint, 10, 36, 1);

  // It is built anew with each chapter and document: what one looked at stays in view.
  if (chapters_) scrolled_ = chapters_->content()->anchoredPosition();
  ScrollView& view = Factory::ScrollView(page, "Chapters", true);
  Factory::Size(view, -1, -1, 1, 1);
  chapters_ = view;
  Box& row = *view.content();
  Factory::Row(row, 14, {0, 0, 4, 12}, Align::UpperLeft);
  for (size_t i = 0; i < editing_->chapters.size(); ++i) Chapter(row, i);
  Factory::Size(
      CreatorUI::Button(row, "docs.kb.addChapter", ButtonVariant::Secondary, "add",
                        {this,
                         [this] {
                           // Counted before the chapter is added: with two chapters, the new one
                           // is named with a 3.
                           const auto number = static_cast<int64_t>(editing_->chapters.size() + 1);
                           editing_->chapters.push_back({.name = LocText(QueltLoc::Get("docs.kb.chapterN", {number}))});
                           // Set before the refresh, so that the page built next knows to scroll
                           // to the new chapter.
                           addedChapter_ = true;
                           Changed();
                           QueltLibrary::Refresh();
                         }}),
      -1, 44);
  // Preferred and actual widths can be compared only once the page has been laid out with chapters
  // of the usual width.
  Layout::Rebuild(page);
  // Chapters share what room there is, and get narrower before the button after them would be cut.
  const float over = Layout::Preferred(row, 0) - view.node().Need<Box>().width();
  // over is what the row lacks, or has to spare if negative, and is split among the chapters. Four
  // chapters that are 200 too wide go from 270 to 220; with 200 to spare they grow to 320.
  // Rounding up errs towards narrow: 10 too many over three chapters takes 4 from each, not 3.33.
  if (over != 0 && !editing_->chapters.empty()) {
    // std::clamp needs its lower bound not to exceed the upper. On phones the lower one is 400 and
    // WidestChapter only 360, so the upper is raised to 400 as well, and every chapter there is
    // 400 wide.
    const float width = std::clamp(ChapterWidth - std::ceil(over / static_cast<float>(editing_->chapters.size())),
                                   NarrowestChapter(), std::max(WidestChapter, NarrowestChapter()));
    for (size_t i = 0; i < editing_->chapters.size(); ++i)
      Factory::Size(*row.node().Child("Chapter" + std::to_string(i)), width, -1, 0);
    Layout::Rebuild(row);
  }
  view.vertical = true;
  // Put back only after the last change of width, when the row has the size that the position
  // refers to.
  row.SetAnchoredPosition(scrolled_);
  view.Settle();
  // The last child is the button for adding, which stands right after the new chapter: showing it
  // scrolls to the end of the row. The exchange makes this happen once, not at each later rebuild.
  if (std::exchange(addedChapter_, false)) view.Show(*row.node().children().back()->Get<Box>());
}

// The card's name carries its index, and KnowledgeStudio finds it by that name to set the width,
// so both places must form it alike.
void DocsSection::Chapter(Node& row, size_t index) {
  const DocChapter& chapter = editing_->chapters[index];
  Box& card = CreatorUI::Card(row, "Chapter" + std::to_string(index), ColorRole::SurfaceRaised, 14, 12, 8);
  Factory::Size(card, ChapterWidth, -1, 0);
  Box& head = CreatorUI::Row(card, "Head", 6, 38);
  TextField& name = CreatorUI::Field(head, "docs.kb.chapter.placeholder", chapter.name.In(language_),
                                     {this,
                                      [this, index](const std::string& typed) {
                                        // The field can still report when the editor has been left
                                        // or the chapter removed, so the index is checked before
                                        // it is used. The name is set for the language being
                                        // edited; the others stay.
                                        if (!editing_ || index >= editing_->chapters.size()) return;
                                        editing_->chapters[index].name.Set(language_, Text::Trim(typed));
                                        Changed();
                                      }},
                                     -1, false, 36);
  ShowInstead(name, chapter.name);
  const auto addRemove = [&](Node& place) {
    CreatorUI::IconButton(place, "Remove", "delete", "docs.kb.removeChapter.tip",
                          {this, [this, index] {
                             editing_->chapters.erase(editing_->chapters.begin() + static_cast<ptrdiff_t>(index));
                             // adding_ is an index too and has to follow the removal. If chapter 1
                             // goes, a 1 is cleared, so a document picked later is dropped; a 3
                             // becomes 2, and a 0 stays.
                             if (adding_ == index)
                               adding_.reset();
                             else if (adding_ && *adding_ > index)
                               --*adding_;
                             Changed();
                             QueltLibrary::Refresh();
                           }});
  };
  // Under fingers, letters are large: there, the name has its row to itself, and so has the button below.
  const bool isTablet = UI::QueltPhoneSize::IsTablet();
  if (!isTablet) addRemove(head);
  if (chapter.docs.empty()) CreatorUI::Hint(card, "docs.kb.chapter.empty");
  for (const std::string& reference : chapter.docs) {
    Box& line = LineCard(card, "Document", 42, {0, 0, 2, 2});
    line.node().Get<UI::QueltThemedImage>()->SetRole(ColorRole::Transparent);  // the chapter's plate is enough
    AddKind(line, reference);
    Label& name = CreatorUI::Words(line, QueltDocs::NameOf(reference), TextRole::BodySmall);
    name.SetOverflow(Overflow::Ellipsis).SetMaxLines(2);
    // The line shows at once whatever name is known; this replaces it when the right one has come.
    ShowName(name, reference).Forget();
    Factory::Size(name, 10, -1, 1);
    CreatorUI::IconButton(line, "Remove", "close", "docs.kb.removeDoc.tip",
                          {this,
                           [this, index, reference] {
                             std::vector<std::string>& docs = editing_->chapters[index].docs;
                             // Searched by reference at the press, since positions may have
                             // shifted. If a document were listed twice, only its first entry
                             // would go.
                             auto first = std::ranges::find(docs, reference);
                             if (first != docs.end()) docs.erase(first);
                             Changed();
                             QueltLibrary::Refresh();
                           }},
                          ControlSize::Small);
  }
  QueltButton& add = CreatorUI::Button(card, "docs.kb.addDoc", ButtonVariant::Ghost, "add",
                                       {this, [this, index] { PickDocument(index).Forget(); }}, ControlSize::Medium,
                                       "docs.kb.addDoc.tip");
  Factory::FillWidth(add);
  if (!isTablet) return;
  Box& foot = CreatorUI::Row(card, "Foot", 0);
  CreatorUI::Spring(foot);
  addRemove(foot);
}

void DocsSection::Add(const std::string& reference) {
  dialog_ = nullptr;
  // The picker stays open while other things happen: the editor may have been left, or the chapter
  // removed, in which case adding_ is empty. Then the choice is dropped.
  if (!editing_ || !adding_ || *adding_ >= editing_->chapters.size()) return;
  editing_->chapters[*adding_].docs.push_back(reference);
  Changed();
  QueltLibrary::Refresh();
}

// What the chapter that gets a document doesn't list yet: references and names.
std::vector<std::pair<std::string, std::string>> DocsSection::Candidates() const {
  std::vector<std::pair<std::string, std::string>> candidates;
  // Knowledge bases are left out, so a chapter can't list another one, or its own.
  for (const DocDef& document : QueltDocs::Library().Here()) {
    if (!document.IsKnowledge()) candidates.emplace_back(document.Ref(), document.Name());
  }
  std::ranges::stable_sort(candidates,
                           [](const auto& a, const auto& b) { return Text::Order(a.second, b.second) < 0; });
  // Added after the sort, so the PDFs follow the documents in the order in which their list came.
  for (const QueltDocs::Pdf& pdf : pdfs_) candidates.emplace_back(DocRef::OfPdf(pdf.id), pdf.title);
  // Needs adding_ to be set and within the chapters; PickDocument sees to both, again after its
  // wait.
  const std::vector<std::string>& listed = editing_->chapters[*adding_].docs;
  std::erase_if(candidates, [&](const auto& one) { return std::ranges::count(listed, one.first) > 0; });
  return candidates;
}

// What is known is offered at once: the list of PDFs may take long, and seldom has others.
Task<> DocsSection::PickDocument(size_t chapter) {
  // Remembered because another knowledge base may be open after the wait, whose chapters the index
  // would fit by chance.
  const std::string open = editing_->id;
  adding_ = chapter;
  const auto known = Candidates();
  if (!known.empty()) Offer(known);
  const Ref<CreatorModal> shown = dialog_;
  // If the list can't be had, pdfs_ keeps what it held before.
  if (std::optional<std::vector<QueltDocs::Pdf>> pdfs = co_await QueltDocs::Pdfs()) pdfs_ = *std::move(pdfs);
  if (!editing_ || editing_->id != open || !adding_ || *adding_ >= editing_->chapters.size()) co_return;
  const auto all = Candidates();
  const bool stillOpen = dialog_ && dialog_.Get() == shown.Get();
  // If nothing was known, no picker has been shown yet, so one opens now, even if only to say that
  // there is nothing to add. Otherwise the first picker is replaced only while it is still the one
  // on screen and the list has changed; one that was closed or used doesn't come back.
  if (known.empty() || (stillOpen && all != known)) Offer(all);
}

void DocsSection::Offer(const std::vector<std::pair<std::string, std::string>>& candidates) {
  dialog_ = CreatorUI::MakeModal("QueltDocPicker", "docs.kb.addDoc", 520, 600, true, PickerOrder);
  dialog_->Closing.Listen(this, [this] { dialog_ = nullptr; });
  if (candidates.empty())
    CreatorUI::EmptyState(*dialog_->body, "description", "docs.kb.nothingToAdd", "docs.kb.nothingToAdd.line", 300);
  for (const auto& [reference, title] : candidates) {
    // One action for two targets: the small button and the whole line do the same.
    const Action<> add(this, [this, reference] { Add(reference); });
    Box& line = LineCard(*dialog_->body, "Candidate", 46, {12, 8, 6, 6});
    AddKind(line, reference);
    Label& name = CreatorUI::Words(line, title);
    name.SetOverflow(Overflow::Ellipsis).SetMaxLines(2);
    Factory::Size(name, 10, -1, 1);
    CreatorUI::IconButton(line, "Add", "add", "docs.kb.addDoc.tip", add, ControlSize::Small);
    line.node()
        .Add<::Button>([&](::Button& made) {
          made.target = line.node().Get<Image>();
          made.tinted = false;
        })
        .clicked.Listen(add);
  }
  dialog_->Show(true);
}

}  // namespace Quelt::Creator
