/*
 * Runs the window in which one quiz is edited. BuildWindow makes the window, the draft and the
 * voices first and then the panels that use them, while the map waits until it is looked at. What
 * one looks at is a word in draft_->selected, and Select and SetLanguage tell the panels of a
 * change through Looked. Edits go into the draft, whose Replaced and Calm events lead back to
 * Check, and this renews the list of what is to do. Close saves the draft before it raises Closed.
 */
#include "app/activity/quizzes/studio/QuizStudio.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizChecks.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/results/QuizResults.h"
#include "app/activity/quizzes/studio/QuizDetails.h"
#include "app/activity/quizzes/studio/QuizMap.h"
#include "app/activity/quizzes/studio/QuizOutline.h"
#include "app/activity/quizzes/studio/QuizPage.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizSettingsWindow.h"
#include "app/activity/quizzes/studio/QuizVoices.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/templates/HowItStarts.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"

namespace Quelt::Creator {

using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr size_t LongestQuizName = 80;
}

Own<QuizStudio> QuizStudio::Open(QuizDef quiz) {
  auto studio = Make<QuizStudio>();
  studio->BuildWindow(std::move(quiz));
  return studio;
}

QuizStudio::~QuizStudio() = default;

void QuizStudio::BuildWindow(QuizDef quiz) {
  const std::string shown(QueltLoc::Language());
  // The quiz opens in the language of the interface if it has that one, otherwise in its main
  // language. With a French interface and a quiz in {"en"} it is the main one.
  language_ = std::ranges::count(quiz.languages, shown) ? shown : quiz.mainLanguage;
  window_ = Studio::Make("QueltQuizStudio", {.backKey = "quiz.library.title"});
  draft_ = Make<Draft>(QuizLibrary::Library(), *window_, "quiz.");
  // This copy has to be made before the next line moves the quiz into the draft. Check compares
  // the draft with it later.
  opened_ = std::make_shared<QuizDef>(quiz);
  draft_->Open(std::move(quiz));
  // The parameter has been moved from by now, hence this->quiz(), which reads the draft. The first
  // item that is not a pool is chosen, unless the draft already has something selected.
  for (const QuizItem& item : this->quiz().items) {
    if (draft_->selected.empty() && !item.IsPool()) draft_->selected = item.id;
  }
  voices_ = QuizVoices::HostFor(*this);
  window_->Closing.Listen(this, &QuizStudio::Close);
  window_->Dropped.Listen(Action<>(this, [this] { Select({}); }));
  window_->AddTab(List, "list", "quiz.view.list", {this, [this] { ShowTab(false); }});
  window_->AddTab(Map, "account_tree", "quiz.view.map", {this, [this] { ShowTab(true); }});
  window_->Let(Studio::Preview, {this, &QuizStudio::Preview}, [this] { return !this->quiz().Questions().empty(); });
  if (QueltCreatorNet::Online()) window_->Let(Studio::Start, {this, [this] { Start().Forget(); }});
  window_->SetMore([this] { return More(); });
  // The panels get the studio itself, whose accessors dereference draft_, window_ and voices_, so
  // those three must exist before this point.
  outline_ = Make<QuizOutline>(*this);
  page_ = Make<QuizPage>(*this);
  details_ = Make<QuizDetails>(*this);

  draft_->Replaced.Listen(this, [this] {
    // A replaced quiz may lack what was selected or the language that was shown. Both are put
    // right first, because ShowName, the listeners of Looked and Check all read them.
    if (!Item() && !Section() && !Link()) draft_->selected.clear();
    if (!std::ranges::count(this->quiz().languages, language_)) language_ = this->quiz().mainLanguage;
    ShowName();
    Looked();
    Check();
  });
  draft_->Calm.Listen(this, &QuizStudio::Check);
  ShowName();
  Check();
  window_->Show(true);
  window_->OpenTab(List);
  if (DeviceManager::IsDesktop()) page_->Write();  // elsewhere a keyboard would cover what one opened
}

// The map is built when it is first looked at, and stays as it was left.
void QuizStudio::ShowTab(bool map) {
  if (map && !map_) map_ = Make<QuizMap>(*this);
  window_->ShowList(!map);
  page_->Show(!map);
  if (map_) map_->Show(map);
  if (!map) outline_->ShowChosen();
  // A link does not stay chosen when the list comes back, while a question or a section does.
  if (!map && Link()) Select({});
  details_->Follow();
}

// In the language in which it is written: that is the one that another name is for.
void QuizStudio::ShowName() {
  // If there is no title in this language, the quiz's general name is shown. What is typed is
  // stored under the language shown at that moment, since language_ is read when the edit runs.
  const std::string title = quiz().title.Get(language_);
  window_->SetName(title.empty() ? quiz().Name() : title,
                   Action<const std::string&>(this, [this](const std::string& typed) {
                     draft_->Do([&](QuizDef& open) { open.title.Set(language_, Text::Cut(typed, LongestQuizName)); });
                   }));
}

void QuizStudio::Hide(bool hidden) { window_->Show(!hidden); }

// The order matters. The recording stops first, then the focus is released so that the last typed
// text reaches the draft, and only then is the draft saved. Closed is raised at the end, when the
// window is already hidden.
void QuizStudio::Close() {
  voices_->StopRecording();
  Editing::EditTypingFocus::Release();  // what stands in a field counts too
  Save().Forget();
  dialog_ = nullptr;
  window_->Show(false);
  Closed();
}

// ---- what one looks at

const QuizSection* QuizStudio::Section() const {
  // For "#s1" this looks for the section "s1". It gives null for a word of another sort and for a
  // section that is gone. The pointer leads into the quiz's own list, so it should not be kept
  // across an edit.
  if (!selected().starts_with('#')) return nullptr;
  const auto found = std::ranges::find(quiz().sections, selected().substr(1), &QuizSection::id);
  return found == quiz().sections.end() ? nullptr : &*found;
}

std::optional<size_t> QuizStudio::LinkAt(const std::string& word) const {
  // The number counts from zero: "|2" is the third link and needs at least three of them. With
  // three links "|3", "|-1" and "|x" all give nothing, so callers can use the result as an index
  // at once.
  const auto place = word.starts_with('|') ? Numbers::ParseInt(word.substr(1)) : std::nullopt;
  if (!place || *place < 0 || *place >= static_cast<int>(quiz().links.size())) return std::nullopt;
  return static_cast<size_t>(*place);
}

// A chosen section wins, then the section of the chosen item, then that of the first item. A quiz
// without items falls back on its first section, and one without sections gives an empty id.
std::string QuizStudio::CurrentSection() const {
  if (const QuizSection* section = Section()) return section->id;
  const QuizItem* item = Item();
  if (!item && !quiz().items.empty()) item = &quiz().items.front();
  if (item) return QuizParts::SectionOf(quiz(), *item);
  return quiz().sections.empty() ? "" : quiz().sections.front().id;
}

void QuizStudio::Select(const std::string& what) {
  if (selected() == what) return;
  // Typing ends while the old choice is still in place, and Looked follows once the new one is
  // set, so listeners read the new selection. SetLanguage keeps the same order.
  draft_->EndTyping();
  draft_->selected = what;
  Looked();
}

void QuizStudio::ShowInList(const std::string& item) {
  Select(item);
  window_->OpenTab(List);
}

void QuizStudio::SetLanguage(const std::string& code) {
  if (language_ == code) return;
  draft_->EndTyping();
  language_ = code;
  ShowName();
  ShowLanguages();
  Looked();
}

void QuizStudio::PickType(Box& at, const Action<const std::string&>& pick) {
  std::vector<Picker::Group> groups;
  for (const std::string_view group : QuestionTypes::Groups) {
    Picker::Group& offered = groups.emplace_back(Picker::Group{.titleKey = "quiz.group." + std::string(group)});
    for (const Own<IQuestionType>& type : QuestionTypes::All()) {
      if (type->Group() != group || !type->OfferedIn(quiz().kind)) continue;
      offered.rows.push_back({.id = std::string(type->Id()),
                              .name = QueltLoc::Get(type->NameKey()),
                              .line = QueltLoc::Get(type->DescriptionKey()),
                              .icon = std::string(type->Icon())});
    }
    // The group was added before it was known whether one of its types suits this kind of quiz. An
    // empty one is taken out again, so the picker has no title without rows.
    if (offered.rows.empty()) groups.pop_back();
  }
  const QuizItem* item = Item();
  Picker::Open(at, {.groups = std::move(groups),
                    .chosen = item ? item->type : "",
                    .pick = pick,
                    .searchKey = "quiz.addQuestion.search"});
}

// ---- what is still to do

void QuizStudio::Check() {
  std::vector<QuizCheck> checks = QuizChecks::Of(quiz());
  std::ranges::move(QuizChecks::Outdated(*opened_, quiz()), std::back_inserter(checks));
  // True sorts before false here, so what blocks comes first, and being stable the sort keeps the
  // order within both parts.
  std::ranges::stable_sort(checks, std::greater(), &QuizCheck::blocks);
  std::vector<Studio::ToDo> open;
  constexpr size_t Most = 40;
  for (const QuizCheck& check : checks) {
    // The cut comes after the sorting, so what blocks is the last to be lost. Of 45 checks with 3
    // that block, those 3 stand first and the last 5 are left out.
    if (open.size() == Most) break;
    const QuizItem* item = quiz().Item(check.item);
    const std::string problem = QueltLoc::Get(check.key);
    open.push_back({item ? QueltLoc::Get("common.labelValue", {item->Label(quiz()), problem}) : problem,
                    {this,
                     [this, check] {
                       // The last part of a key can name a language: one that ends in ".fr"
                       // switches the studio to French if the quiz has it. For a key without a
                       // dot, rfind gives npos, and adding 1 makes that 0, so the whole key is
                       // compared and no exception arises.
                       const size_t language = check.key.rfind('.') + 1;
                       if (std::ranges::count(quiz().languages, check.key.substr(language)))
                         SetLanguage(check.key.substr(language));
                       // The item is looked up again on the click, since it may have been deleted
                       // after the list was made.
                       if (quiz().Item(check.item)) ShowInList(check.item);
                     }},
                    !check.IsToDo()});
  }
  window_->SetToDo(std::move(open));
  ShowLanguages();
}

void QuizStudio::ShowLanguages() {
  std::vector<Studio::Language> all;
  const std::vector<const QuizItem*> questions = quiz().Questions();
  for (const std::string& code : quiz().languages) {
    // One question without text is enough to mark a language, but just where IsWrittenIn holds for
    // it.
    const bool missing = QuizChecks::IsWrittenIn(quiz(), code) &&
                         std::ranges::any_of(questions, [&](const auto* item) { return item->text.In(code).empty(); });
    all.push_back({code, missing});
  }
  window_->SetLanguages(all, language_, {this, &QuizStudio::SetLanguage});
}

// ---- the rest of the bar

void QuizStudio::Preview() {
  // Nothing waits for this save, because the preview is given the quiz from the draft and not from
  // the library.
  Save().Forget();
  const QuizItem* item = Item();
  // The key tries out what one looks at, the button the whole.
  const std::string from = Keyboard::WentDown(Key::F5) && item && !item->IsPool() ? item->id : "";
  QueltQuizzes::Preview(quiz(), from, language_);
}

Task<> QuizStudio::Start() {
  // The start goes by the quiz's id, so the save must have succeeded first. The studio may have
  // ended during the wait, and Ended is asked before its members are used again.
  if (!co_await Save() || Ended()) co_return;
  QuizLaunch::Open(quiz().id).Forget();
}

void QuizStudio::ChooseStart() {
  // The id is copied into the start function, which therefore does not need the studio, while the
  // host action is bound to it.
  Save().Forget();
  HowItStarts::Open(
      {.titleKey = "start.quiz.title",
       .name = quiz().Name(),
       .host = {this, [this] { Start().Forget(); }},
       .start = [id = quiz().id](std::string_view people) { return QueltFlowWriter::StartQuiz(id, people); }});
}

std::vector<QueltContextMenu::Item> QuizStudio::More() {
  using Item = QueltContextMenu::Item;
  return {
      Item::Keyed("quiz.settings.title", "tune", {this, [this] { dialog_ = Make<QuizSettingsWindow>(*this); }}),
      Item::Keyed("quiz.results.title", "timeline", {this, [this] { QuizResults::Open(quiz().id); }}),
      Item::Keyed("start.menu", "bolt", {this, &QuizStudio::ChooseStart}),
      Item::Keyed("list.duplicate", "library_add",
                  Action<>([] { QuizzesSection::Current().DuplicateOpen().Forget(); })),
      Item::Line(),
      Item::Keyed("common.delete", "delete", Action<>([] { QuizzesSection::Current().DeleteOpen().Forget(); }), true)};
}

}  // namespace Quelt::Creator
