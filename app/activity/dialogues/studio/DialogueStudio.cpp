#include "app/activity/dialogues/studio/DialogueStudio.h"

#include "app/activity/dialogues/studio/DialogueChecks.h"
#include "app/activity/dialogues/studio/DialogueInspector.h"
#include "app/activity/dialogues/studio/DialogueLineDialog.h"
#include "app/activity/dialogues/studio/DialogueMap.h"
#include "app/activity/dialogues/studio/DialoguePreview.h"
#include "app/activity/dialogues/studio/DialogueScript.h"
#include "app/activity/dialogues/studio/DialogueSettingsDialog.h"
#include "app/activity/dialogues/studio/DialogueVoices.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr float CheckAfter = 0.3f;  // seconds after a change
constexpr size_t LongestName = 80;

DialogueLibrary::Store& Library() { return DialogueLibrary::Library(); }

bool SomebodyTypes() {
  const Node* selected = EventSystem::Selected();
  const auto* field = selected ? selected->Get<TextField>() : nullptr;
  return field && field->typing();
}

}  // namespace

Own<DialogueStudio> DialogueStudio::Open(DialogueDef dialogue) {
  auto studio = Make<DialogueStudio>();
  studio->dialogue_ = std::move(dialogue);
  const DialogueDef& open = studio->dialogue_;
  studio->language_ = open.Language(QueltLoc::Language());
  const auto unwritten = std::ranges::find_if(open.nodes, [&](const DialogueNode& node) {
    return node.type == DialogueNode::Line && node.text.In(studio->language_).empty();
  });
  if (unwritten != open.nodes.end()) studio->selected_ = unwritten->id;
  studio->BuildWindow();
  return studio;
}

DialogueStudio::~DialogueStudio() = default;

void DialogueStudio::BuildWindow() {
  window_ = Studio::Make("QueltDialogueStudio", {.backKey = "dialogues.library.title", .list = false});
  window_->Closing.Listen(this, &DialogueStudio::Close);
  window_->Dropped.Listen(Action<>(this, [this] { Select({}); }));
  voices_ = DialogueVoices::HostFor(*this);
  window_->AddTab(Map, "account_tree", "dialogues.view.graph", {this, [this] { ShowTab(true); }});
  window_->AddTab(Script, "subject", "dialogues.view.script", {this, [this] { ShowTab(false); }});
  window_->Let(Studio::Undo, {this, &DialogueStudio::Undo}, [this] { return CanUndo(); });
  window_->Let(Studio::Redo, {this, &DialogueStudio::Redo}, [this] { return CanRedo(); });
  window_->Let(Studio::Preview, {this, &DialogueStudio::Preview}, [this] { return dialogue_.Node(dialogue_.start); });
  const auto onMap = [this] { return view() == Map && !selected_.empty(); };
  window_->Let(Studio::Add, {this, [this] { view() == Map ? map_->Add(DialogueNode::Line) : script_->Add(); }});
  window_->Let(Studio::Double, {this, [this] { map_->Double(); }}, onMap);
  window_->Let(Studio::Remove, {this, [this] { map_->Remove(); }}, onMap);
  window_->Let(Studio::Record, {this, [this] { script_->Record(); }}, [this] { return view() == Script; });
  if (QueltCreatorNet::Online()) window_->Let(Studio::Start, {this, [this] { Start().Forget(); }});
  window_->SetMore([this] { return More(); });
  details_ = Make<DialogueInspector>(*this);
  Put(dialogue_);
  ShowSaved();
  window_->Show(true);
  window_->OpenTab(Map);
}

// Each of the two is built when it is first looked at, and stays as it was left.
void DialogueStudio::ShowTab(bool map) {
  if (map && !map_) map_ = Make<DialogueMap>(*this);
  if (!map && !script_) script_ = Make<DialogueScript>(*this);
  if (map_) map_->Show(map);
  if (script_) script_->Show(!map);
  details_->Build();
}

void DialogueStudio::Hide(bool hidden) {
  window_->Show(!hidden);
  if (!hidden && map_) map_->Fit();
}

void DialogueStudio::Close() {
  voices_->Cancel();
  Save().Forget();
  dialog_ = nullptr;
  window_->Show(false);
  Closed();
}

// ---- changing it

void DialogueStudio::Do(const Change& change) {
  history_.Keep(dialogue_, selected_);
  change(dialogue_);
  if (!dialogue_.Node(selected_)) selected_.clear();
  Changed();
  Rewritten();
}

void DialogueStudio::Type(const std::string& place, const Change& change) {
  history_.Keep(dialogue_, selected_, place);
  change(dialogue_);
  Changed();
  Typed(place);
}

void DialogueStudio::Undo() {
  if (auto moment = history_.Undo(dialogue_, selected_)) Become(*moment);
}
void DialogueStudio::Redo() {
  if (auto moment = history_.Redo(dialogue_, selected_)) Become(*moment);
}

void DialogueStudio::Become(const DialogueHistory::Moment& moment) {
  selected_ = moment.selected;
  Put(*moment.dialogue);
  Changed();
}

// Another text takes the place of this one.
void DialogueStudio::Put(DialogueDef dialogue) {
  dialogue_ = std::move(dialogue);
  if (!dialogue_.Node(selected_)) selected_.clear();
  language_ = dialogue_.Language(language_);
  window_->SetName(dialogue_.Name(), Action<const std::string&>(this, [this](const std::string& typed) {
                     Type("title",
                          [&](DialogueDef& open) { open.title.Set(language_, Text::Cut(typed, LongestName)); });
                   }));
  Rewritten();
  Looked();
  Check();
}

void DialogueStudio::Changed() {
  dirty_ = true;
  beside_ = failed_ = false;
  ShowSaved();
  SaveSoon().Forget();
  CheckSoon().Forget();
}

// ---- looking at it

void DialogueStudio::Select(const std::string& step) {
  if (selected_ == step) return;
  history_.EndTyping();
  selected_ = step;
  Looked();
}

void DialogueStudio::SetLanguage(const std::string& code) {
  if (language_ == code) return;
  history_.EndTyping();
  language_ = code;
  ShowLanguages();
  Rewritten();
  Looked();
}

void DialogueStudio::ShowInMap(const std::string& step) {
  window_->OpenTab(Map);
  Select(step);
  map_->Reveal(step);
}

void DialogueStudio::OpenSettings() { dialog_ = Make<DialogueSettingsDialog>(*this); }
void DialogueStudio::OpenLine(const std::string& step, int variant) {
  dialog_ = Make<DialogueLineDialog>(*this, step, variant);
}

// ---- what is still to do

Task<> DialogueStudio::CheckSoon() {
  const int change = ++checks_;
  co_await RealSeconds(CheckAfter);
  if (!Ended() && change == checks_) Check();
}

void DialogueStudio::Check() {
  ++checks_;
  std::vector<Studio::ToDo> open;
  for (const DialogueCheck& check : DialogueCheck::Of(dialogue_)) {
    if (check.passed) continue;
    open.push_back({check.words, {this, [this, check] {
                                    if (!check.language.empty()) SetLanguage(check.language);
                                    ShowInMap(check.step);
                                  }}});
  }
  window_->SetToDo(std::move(open));
  ShowLanguages();
  details_->ShowChecks();
}

void DialogueStudio::ShowLanguages() {
  std::vector<Studio::Language> all;
  for (const std::string& code : dialogue_.languages)
    all.push_back({code, DialogueCheck::Missing(dialogue_, code) > 0});
  window_->SetLanguages(all, language_, {this, &DialogueStudio::SetLanguage});
}

// ---- keeping it

Task<> DialogueStudio::SaveSoon() {
  const int change = ++changes_;
  co_await RealSeconds(SaveAfter);
  if (!Ended() && change == changes_) co_await Save();
}

Task<bool> DialogueStudio::Save() {
  if (user_ != LibrarySort::Who()) co_return false;
  const bool onItsWay = Library().SavingOf(dialogue_.id) != DialogueLibrary::Store::State::Done;
  if (!std::exchange(dirty_, false) && !onItsWay) co_return !failed_;
  const std::string id = dialogue_.id;
  const DialogueLibrary::Store::Saved saved = co_await Library().Save(dialogue_);
  if (saved.beside) QueltToasts::ShowKey("dialogues.beside", ToastKind::Warning, 8);
  if (Ended() || dialogue_.id != id) co_return saved.document != nullptr;
  if (saved.document) {
    dialogue_.id = saved.document->id;
    dialogue_.version = saved.document->version;
    if (saved.beside) {
      dialogue_.title = saved.document->title;
      window_->SetName(dialogue_.Name());
      beside_ = true;
      Put(dialogue_);
    }
  } else if (saved.reply.reason != "deleted") {
    if (!std::exchange(failed_, true))
      QueltToasts::ShowKey(saved.reply.NotReady() ? "dialogues.notReady" : "dialogues.saveFailed", ToastKind::Error);
    dirty_ = true;
  }
  ShowSaved();
  co_return saved.document != nullptr;
}

void DialogueStudio::ShowSaved() {
  using State = DialogueLibrary::Store::State;
  const State state = Library().SavingOf(dialogue_.id);
  if (failed_) return window_->SetSaved(Studio::NotSaved, {this, [this] { Save().Forget(); }});
  window_->SetSaved(state == State::Waiting          ? Studio::KeptHere
                    : dirty_ || state != State::Done ? Studio::Saving
                    : beside_                        ? Studio::NowACopy
                                                     : Studio::Saved);
}

// Another device has saved what is open here. While nothing is written here, it is shown at once.
void DialogueStudio::Follow() {
  ShowSaved();
  if (dirty_ || SomebodyTypes() || Library().SavingOf(dialogue_.id) != DialogueLibrary::Store::State::Done) return;
  const auto latest = DialogueLibrary::FindMine(dialogue_.id);
  if (!latest || latest->version <= dialogue_.version) return;
  dialogue_.version = latest->version;
  if (Record::Write(dialogue_) == Record::Write(*latest)) return;  // it was ours
  history_.Keep(dialogue_, selected_);
  Put(*latest);
}

// ---- the rest of the bar

void DialogueStudio::Preview() {
  // The key tries out what one looks at, the button the whole.
  std::string from;
  if (Keyboard::WentDown(Key::F5)) from = view() == Map ? selected_ : script_->FocusedStep();
  Save().Forget();
  dialog_ = DialoguePreview::Ask(*this, from.empty() ? dialogue_.start : from);
}

Task<> DialogueStudio::Start() {
  if (!co_await Save() || Ended()) co_return;
  DialoguePreview::Start(dialogue_);
}

std::vector<QueltContextMenu::Item> DialogueStudio::More() {
  using Item = QueltContextMenu::Item;
  return {Item::Keyed("dialogues.settings.title", "tune", {this, &DialogueStudio::OpenSettings}),
          Item::Keyed("creator.links.startWithFlow", "bolt", Action<>([] { CreatorLinks::Flow(); })),
          Item::Keyed("list.duplicate", "content_copy", {this, [this] { Duplicate().Forget(); }}), Item::Line(),
          Item::Keyed("common.delete", "delete", {this, [this] { Delete().Forget(); }}, true)};
}

Task<> DialogueStudio::Duplicate() {
  Save().Forget();
  const DialogueLibrary::Store::Made made = co_await DialogueLibrary::Duplicate(dialogue_);
  if (!made.document) co_return QueltToasts::ShowKey("dialogues.createFailed", ToastKind::Error);
  QueltToasts::ShowKeyWith("dialogues.duplicate.done", ToastKind::Success, {made.document->Name()});
  if (!Ended()) DialoguesSection::Current().Open(*made.document);
}

Task<> DialogueStudio::Delete() {
  const std::string title = QueltLoc::Get("dialogues.delete.title"), yes = QueltLoc::Get("common.delete"),
                    no = QueltLoc::Get("common.cancel"),
                    body = QueltLoc::Get("dialogues.delete.body", {dialogue_.Name()});
  const UI::Answer answer = co_await UI::QueltPopup::Ask(
      {.title = title, .message = body, .confirm = yes, .cancel = no, .destructive = true});
  if (answer != UI::Answer::Yes || Ended()) co_return;
  const std::string name = dialogue_.Name();
  if (!co_await DialoguesSection::Erase(dialogue_.id)) co_return;
  QueltToasts::ShowKeyWith("dialogues.delete.done", ToastKind::Success, {name});
  if (Ended()) co_return;
  dirty_ = false;
  Close();
}

}  // namespace Quelt::Creator
