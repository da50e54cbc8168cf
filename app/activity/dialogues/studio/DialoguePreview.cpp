/*
 * Plays a copy of a dialogue for its author while the studio is hidden, then brings the studio
 * back. The constructor either finds a character for each part that needs one and plays at once,
 * or opens a window where the author picks them; both ways lead to Play. Once the run has ended,
 * Return waits a moment, lifts what kept the editor off the screen and opens the studio again.
 */
#include "app/activity/dialogues/studio/DialoguePreview.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/dialogues/DialogueHud.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
constexpr int PreviewOrder = 29005;
constexpr float Pause = 0.4f;  // seconds, before the studio comes back
}  // namespace

Own<Object> DialoguePreview::Ask(DialogueStudio& studio, const std::string& from) {
  // A copy, so that its start can be moved to the chosen step without touching the author's
  // dialogue. If that step doesn't exist, no preview is made.
  auto dialogue = std::make_shared<DialogueDef>(studio.dialogue());
  dialogue->start = from;
  if (!dialogue->Node(from)) return nullptr;
  return Make<DialoguePreview>(studio, std::move(dialogue));
}

void DialoguePreview::Start(const DialogueDef& dialogue) {
  DialogueStart::OpenOn(std::make_shared<const DialogueDef>(dialogue));
}

DialoguePreview::DialoguePreview(DialogueStudio& studio, std::shared_ptr<const DialogueDef> dialogue)
    : studio_(studio), dialogue_(std::move(dialogue)) {
  FindCast() ? Play() : ChooseCast();
}

// Those for whom the parts were written stand here: nobody has to be asked who speaks them.
bool DialoguePreview::FindCast() {
  // Only character parts need somebody. A dialogue without them passes with an empty cast and
  // plays at once.
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (speaker.kind != DialogueSpeaker::Character) continue;
    const auto& here = QueltCharacter::Present();
    const auto meant = std::ranges::find_if(here, [&](const QueltCharacter* one) {
      // A part that names no default character matches nobody, so it leads to the window.
      return one->Body() && !speaker.defaultCharacter.empty() && one->block().libraryId == speaker.defaultCharacter;
    });
    if (meant == here.end()) return false;
    cast_[speaker.id] = (*meant)->Id();
  }
  return true;
}

void DialoguePreview::ChooseCast() {
  // FindCast may have filled some parts before it gave up, and those characters would count as
  // taken below.
  cast_.clear();
  modal_ = CreatorUI::MakeModal("QueltDialoguePreview", "dialogues.preview.title", 560, 0, true, PreviewOrder);
  const Action<> close(this, [this] { modal_ = nullptr; });
  modal_->Closing.Listen(close);
  std::vector<std::string> names, ids;
  std::vector<const QueltCharacter*> here;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    if (!character->Body()) continue;
    here.push_back(character);
    names.push_back(character->Name());
    ids.push_back(character->Id());
  }
  names.push_back(QueltLoc::Get("dialogues.preview.nobody"));
  // The empty id belongs to the last name, "nobody". Play takes such parts out of the cast.
  ids.emplace_back();
  const auto isTaken = [this](const std::string& id) {
    return std::ranges::any_of(cast_, [&](const auto& part) { return part.second == id; });
  };
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (speaker.kind != DialogueSpeaker::Character) continue;
    const auto meant = std::ranges::find_if(here, [&](const QueltCharacter* one) {
      return !speaker.defaultCharacter.empty() && one->block().libraryId == speaker.defaultCharacter;
    });
    const auto free = std::ranges::find_if(here, [&](const QueltCharacter* one) { return !isTaken(one->Id()); });
    // The character meant for the part goes first, even if taken, then the first free one. If none
    // is free, the distance equals the size of here, which is the index of "nobody": with two
    // characters, 0 and 1 are theirs and 2 is nobody.
    const auto chosen = static_cast<size_t>((meant == here.end() ? free : meant) - here.begin());
    cast_[speaker.id] = ids[chosen];
    CreatorUI::Dropdown(
        CreatorUI::LabelledRow(*modal_->body, "", 0), names, static_cast<int>(chosen),
        {this, [this, ids, id = speaker.id](int picked) { cast_[id] = ids[static_cast<size_t>(picked)]; }});
    // The row just made is the last child of the body. Its label gets the speaker's name in place
    // of a translated text, with tags off so that it shows as written.
    Box& row = *modal_->body->node().children().back()->Get<Box>();
    Label& name = *row.node().Child("Label")->Get<Label>();
    name.SetTags(false).SetText(speaker.Name());
    UI::QueltUIFactory::Size(name, 170);
  }
  HintApart(*modal_->body, here.empty() ? "dialogues.preview.noneHere" : "dialogues.preview.hint");
  CreatorUI::Spring(*modal_->footer);
  CreatorUI::Button(*modal_->footer, "common.cancel", ButtonVariant::Secondary, "", close);
  CreatorUI::Button(*modal_->footer, "dialogues.preview.play", ButtonVariant::Primary, "play_arrow",
                    {this, &DialoguePreview::Play});
  modal_->Show(true);
}

void DialoguePreview::Play() {
  modal_ = nullptr;
  // Kept for Return, which compares it with the state after the run.
  inRoom_ = QueltCreatorNet::Online();
  studio_->Hide(true);
  QueltLibrary::Close();
  std::erase_if(cast_, [](const auto& part) { return part.second.empty(); });
  if (QueltEditPresenter::IsEditing()) {
    noPanels_.emplace(DialogueHud::OverEditing);
    noMarks_.emplace();
  }
  run_ = QueltDialogues::Start(dialogue_, cast_, {.preview = true});
  // A run that didn't start, or is already over, would not report its end later, so the way back
  // begins here.
  if (!run_ || run_->State() == DialogueRun::Phase::Ended) return Return().Forget();
  run_->Ended.Listen(Action<const std::string&>(this, [this](const std::string&) { Return().Forget(); }));
}

Task<> DialoguePreview::Return() {
  // Taken before the wait, because this preview may be gone after it. From then on only these
  // locals are used, so the studio comes back even without the preview.
  const Ref<DialogueStudio> studio = studio_;
  const Ref<DialoguePreview> self(*this);
  const bool inRoom = inRoom_;
  co_await RealSeconds(Pause);
  if (self) {
    noPanels_.reset();
    noMarks_.reset();
  }
  if (!studio) co_return;
  if (inRoom && !QueltCreatorNet::Online()) co_return studio->Close();  // the author has left meanwhile
  QueltLibrary::Open(DialogueDef::Kind);
  studio->Hide(false);
}

}  // namespace Quelt::Creator
