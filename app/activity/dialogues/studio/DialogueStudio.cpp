/*
 * Holds one open dialogue together with its window and the views on it, and passes every edit
 * through the document. Do and Type change the text and then raise Rewritten or Typed, while
 * Select raises Looked; SetLanguage raises both Rewritten and Looked. Changes in the document
 * start a delayed check that fills the list of things to do and the language marks. The map and
 * the script are built when their tab is first shown, so code that uses them has to make sure that
 * this tab has been opened.
 */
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
#include "app/making/templates/HowItStarts.h"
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

}  // namespace

Own<DialogueStudio> DialogueStudio::Open(DialogueDef dialogue) {
  auto studio = Make<DialogueStudio>();
  // Has to be read before the dialogue is moved into BuildWindow.
  studio->language_ = dialogue.Language(QueltLoc::Language());
  studio->BuildWindow(std::move(dialogue));
  const DialogueDef& open = studio->dialogue();
  // Writing begins at the first line that has no words in this language, if there is one.
  const auto unwritten = std::ranges::find_if(open.nodes, [&](const DialogueNode& node) {
    return node.type == DialogueNode::Line && node.text.In(studio->language_).empty();
  });
  if (unwritten != open.nodes.end()) studio->document_->selected = unwritten->id;
  // BuildWindow must have run: this uses the window, the document and the details.
  studio->OnReplaced();
  studio->window_->Show(true);
  studio->window_->OpenTab(Map);
  studio->details_->Write();
  return studio;
}

DialogueStudio::~DialogueStudio() {
  if (window_) window_->Show(false);  // ends the typing while there still is a document
  // Both checks allow for a studio whose window was never built. Afterwards the members go in
  // reverse order of declaration, so the dialog on top goes first and the document before the
  // window it refers to.
  if (voices_) voices_->Cancel();
}

// The order matters: the document is given the window, the voices take the shared text of the
// document, and the details come last. ShowTab uses the details, so no tab may be shown before
// this is done.
void DialogueStudio::BuildWindow(DialogueDef opened) {
  window_ = Studio::Make("QueltDialogueStudio", {.backKey = "dialogues.library.title", .list = false});
  window_->Closing.Listen(this, &DialogueStudio::Close);
  window_->Dropped.Listen(Action<>(this, [this] { Select({}); }));
  document_ = Make<OpenDocument<DialogueDef>>(Library(), *window_, "dialogues.");
  document_->Changed.Listen(this, [this] { CheckSoon().Forget(); });
  document_->Replaced.Listen(this, &DialogueStudio::OnReplaced);
  document_->Open(std::move(opened));
  voices_ = DialogueVoices::HostFor(*this);
  window_->AddTab(Map, "account_tree", "dialogues.view.graph", {this, [this] { ShowTab(true); }});
  window_->AddTab(Script, "subject", "dialogues.view.script", {this, [this] { ShowTab(false); }});
  // The start must name a step that exists, or there is nothing to play.
  const auto canStart = [this] { return dialogue().Node(dialogue().start); };
  window_->Let(Studio::Preview, {this, &DialogueStudio::Preview}, canStart);
  // Doubling and removing act on the selection in the map, so they need the map in view and a step
  // selected.
  const auto onMap = [this] { return view() == Map && !selected().empty(); };
  window_->Let(Studio::Add, {this, [this] { view() == Map ? map_->Add(DialogueNode::Line) : script_->Add(); }});
  window_->Let(Studio::Double, {this, [this] { map_->Double(); }}, onMap);
  window_->Let(Studio::Remove, {this, [this] { map_->Remove(); }}, onMap);
  window_->Let(Studio::Record, {this, [this] { script_->Record(); }}, [this] { return view() == Script; });
  // Asked once, while the window is built; going online later doesn't add the button to an open
  // studio.
  if (QueltCreatorNet::Online()) window_->Let(Studio::Start, {this, [this] { Start().Forget(); }}, canStart);
  window_->SetMore([this] { return More(); });
  details_ = Make<DialogueInspector>(*this);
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
  // There is no map yet if only the script was looked at.
  if (!hidden && map_) map_->Fit();
}

// Saving is started but not waited for, so the window closes at once. Closed comes last because a
// listener may let go of the studio; nothing after it may touch a member.
void DialogueStudio::Close() {
  voices_->StopRecording();
  Save().Forget();
  dialog_ = nullptr;
  window_->Show(false);
  Closed();
}

// ---- changing it

void DialogueStudio::Do(const Change& change) {
  document_->Do([&](DialogueDef& open) {
    change(open);
    // The change may have deleted the selected step. Clearing the selection here, before
    // Rewritten, keeps listeners from looking up a step that is gone.
    if (!open.Node(selected())) document_->selected.clear();
  });
  Rewritten();
}

void DialogueStudio::Type(const std::string& place, const Change& change) {
  // Unlike Do, this neither checks the selection nor raises Rewritten, so a change made here must
  // alter words only and not remove steps.
  document_->Type(place, change);
  Typed(place);
}

// Another text has taken the place of this one.
void DialogueStudio::OnReplaced() {
  // The new text may lack the selected step or the current language, so both are settled before
  // anything is shown. The check runs at once instead of waiting as it does after a change.
  if (!dialogue().Node(selected())) document_->selected.clear();
  language_ = dialogue().Language(language_);
  ShowName();
  Rewritten();
  Looked();
  Check();
}

// In the language in which it is written: that is the one that another name is for.
void DialogueStudio::ShowName() {
  const std::string title = dialogue().title.Get(language_);
  window_->SetName(
      title.empty() ? dialogue().Name() : title, Action<const std::string&>(this, [this](const std::string& typed) {
        // The language is read when the name is typed, not when this was set up. Everything typed
        // into the name counts as one place.
        Type("title", [&](DialogueDef& open) { open.title.Set(language_, Text::Cut(typed, LongestName)); });
      }));
}

// ---- looking at it

void DialogueStudio::Select(const std::string& step) {
  // Selecting the same step again raises no event, so a view may call this from its own Looked
  // handler. Typing ends before the selection moves, so later words count as another change.
  if (selected() == step) return;
  document_->EndTyping();
  document_->selected = step;
  Looked();
}

void DialogueStudio::Write(const std::string& added) {
  Select(added);
  // Runs even if the step was already selected and Select did nothing.
  details_->Write();
}

void DialogueStudio::SetLanguage(const std::string& code) {
  if (language_ == code) return;
  // The language belongs to the studio and not to the dialogue, so switching isn't a change that
  // can be undone. It does alter all shown words, hence both events.
  document_->EndTyping();
  language_ = code;
  ShowName();
  ShowLanguages();
  Rewritten();
  Looked();
}

void DialogueStudio::ShowInMap(const std::string& step) {
  // The tab comes first, since map_ is only built when the map is shown.
  window_->OpenTab(Map);
  Select(step);
  map_->ShowChosen();
}

// One dialog lies over the studio at a time: a new one replaces the one held before.
void DialogueStudio::OpenSettings() { dialog_ = Make<DialogueSettingsDialog>(*this); }
void DialogueStudio::OpenLine(const std::string& step, int variant) {
  dialog_ = Make<DialogueLineDialog>(*this, step, variant);
}

PartWatch::Part DialogueStudio::Watched(const DialoguePlace& place) {
  // The words are those of this moment, empty if the place is gone. The test looks the place up
  // anew each time instead of keeping a pointer, which an edit could leave dangling.
  const LocText* words = place.Text(dialogue());
  return {*this, [this, place] { return place.Text(dialogue()) != nullptr; }, words ? words->Get() : ""};
}

// ---- what is still to do

Task<> DialogueStudio::CheckSoon() {
  // Each change takes a new number, and only the wait whose number is still the latest checks.
  // Changes at 0, 0.1 and 0.2 seconds give one check, at about 0.5. The studio may have ended
  // during the wait, so that is tested first.
  const int change = ++checks_;
  co_await RealSeconds(CheckAfter);
  if (!Ended() && change == checks_) Check();
}

void DialogueStudio::Check() {
  // Makes waiting calls of CheckSoon out of date, as their work is done here.
  ++checks_;
  std::vector<Studio::ToDo> open;
  for (const DialogueCheck& check : DialogueCheck::Of(dialogue())) {
    if (check.passed) continue;
    open.push_back({check.words,
                    {this,
                     [this, check] {
                       // The check is captured by copy, because the list it comes from is gone
                       // when the entry is clicked.
                       if (!check.language.empty()) SetLanguage(check.language);
                       ShowInMap(check.step);
                     }},
                    check.isOptional,
                    check.count});
  }
  window_->SetToDo(std::move(open));
  ShowLanguages();
  details_->ShowChecks();
}

void DialogueStudio::ShowLanguages() {
  std::vector<Studio::Language> all;
  // The flag marks a language in which something is still missing.
  for (const std::string& code : dialogue().languages)
    all.push_back({code, DialogueCheck::Missing(dialogue(), code) > 0});
  window_->SetLanguages(all, language_, {this, &DialogueStudio::SetLanguage});
}

// ---- the rest of the bar

void DialogueStudio::Preview() {
  // The key tries out what one looks at, the button the whole.
  std::string from;
  // An empty answer, as when nothing is selected, falls back to the start of the dialogue below.
  if (Keyboard::WentDown(Key::F5)) from = view() == Map ? selected() : script_->FocusedStep();
  Save().Forget();
  dialog_ = DialoguePreview::Ask(*this, from.empty() ? dialogue().start : from);
}

Task<> DialogueStudio::Start() {
  // Unlike the preview, this waits until the text is kept and gives up if it can't be. The studio
  // may end meanwhile, so that is tested before the dialogue is read again.
  if (!co_await Save() || Ended()) co_return;
  DialoguePreview::Start(dialogue());
}

void DialogueStudio::ChooseStart() {
  Save().Forget();
  HowItStarts::Open(
      {.titleKey = "start.dialogue.title",
       .name = dialogue().Name(),
       .host = {this, [this] { Start().Forget(); }},
       .start = [id = dialogue().id](std::string_view people) { return QueltFlowWriter::StartDialogue(id, people); }});
}

std::vector<QueltContextMenu::Item> DialogueStudio::More() {
  using Item = QueltContextMenu::Item;
  // Duplicating and deleting go to the section that is current when clicked, so those two actions
  // hold no pointer to this studio.
  return {Item::Keyed("dialogues.settings.title", "tune", {this, &DialogueStudio::OpenSettings}),
          Item::Keyed("start.menu", "bolt", {this, &DialogueStudio::ChooseStart}),
          Item::Keyed("list.duplicate", "library_add",
                      Action<>([] { DialoguesSection::Current().DuplicateOpen().Forget(); })),
          Item::Line(),
          Item::Keyed("common.delete", "delete", Action<>([] { DialoguesSection::Current().DeleteOpen().Forget(); }),
                      true)};
}

}  // namespace Quelt::Creator
