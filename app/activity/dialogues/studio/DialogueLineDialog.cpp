/*
 * Edits one line of a dialogue, or one variant of a random step, in a modal. The dialog holds no
 * copy of the line: place_ says where it is, and Fill and Change look it up anew, so a line that
 * has gone in the meantime is simply not shown or changed. Choices go through Change into the
 * studio's Do. Build refills the whole modal through Fill, which happens at the start, when
 * another language is chosen and when the line gets another speaker.
 */
#include "app/activity/dialogues/studio/DialogueLineDialog.h"

#include "app/activity/dialogues/studio/DialogueFields.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/voices/VoicedText.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Halves.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr int DialogOrder = 29005;
}  // namespace

// A variant below zero stands for the step's own line, otherwise it picks one of the step's
// variants. The language starts as the studio's, but is then the dialog's own: choosing another
// one here changes language_ alone.
DialogueLineDialog::DialogueLineDialog(DialogueStudio& studio, std::string step, int variant)
    : studio_(studio), place_{std::move(step), "", variant}, language_(studio.language()) {
  modal_ = CreatorUI::MakeModal("QueltDialogueLine", "dialogues.line.title", 1000, 680, true, DialogOrder);
  modal_->Closing.Listen(this, [this] {
    // Cleared first, so that a rewrite arriving from here on finds no modal and Build does
    // nothing.
    modal_ = nullptr;
    studio_->voices().StopRecording();
    studio_->Looked();  // the other places show the line as it is now
  });
  studio.Rewritten.Listen(this, [this] {
    // Fill keeps the speaker it was built for in speaker_, and just a difference from that leads
    // to a rebuild. Rebuilding on every rewrite would make the text field anew while somebody is
    // writing in it.
    const DialogueLine* line = studio_ ? place_.Line(studio_->dialogue()) : nullptr;
    if (line && line->speaker != speaker_) Build();  // another one looks at others
  });
  Build();
  modal_->Show(true);
}

// The line is looked up inside Do, in the dialogue that Do hands over, and not taken from an
// earlier pointer: the callbacks run long after Fill, when the old line may have moved or be gone.
// In that case nothing is changed.
void DialogueLineDialog::Change(const std::function<void(DialogueLine&)>& change) {
  studio_->Do([&](DialogueDef& dialogue) {
    if (DialogueLine* line = place_.Line(dialogue)) change(*line);
  });
}

void DialogueLineDialog::Build() {
  if (modal_ && studio_) modal_->Refill({this, &DialogueLineDialog::Fill});
}

void DialogueLineDialog::Fill() {
  const DialogueLine* line = modal_ && studio_ ? place_.Line(studio_->dialogue()) : nullptr;
  if (!line) return;
  // Has to be kept before anything else can rewrite the dialogue, as the listener in the
  // constructor compares with it.
  speaker_ = line->speaker;
  PartWatch::On(*modal_->body, studio_->Watched(place_));
  Box& page = *modal_->body;

  Box& top = CreatorUI::Row(page, "Top", 20, -1, Align::UpperLeft);
  Box& speaker = CreatorUI::Column(top, "Speaker", 8);
  Factory::Size(speaker, 300, -1, 0);
  DialogueFields::Speaker(speaker, *studio_, place_, 0);
  DialogueFields::Moods(CreatorUI::Column(top, "Mood", 8), *studio_, place_, 5);

  const auto [text, voice] = Halves::In(page);
  TextField& words = VoicedText{
      .voices = studio_->voices(),
      .place = place_.Key(),
      .text = line->text,
      .language = language_,
      .placeholder = "dialogues.line.words.placeholder",
      .languages = {
          .codes = studio_->dialogue().languages,
          .textKey = "dialogues.line.words",
          .voicesKey = "dialogues.line.voice",
          .choose = {this, [this](const std::string& code) {
                       language_ = code;
                       Build();
                     }}}}.Add(text, voice);
  DialogueFields::Follow(words, *studio_, place_, language_);

  Box& foot = CreatorUI::Row(page, "Foot", 12, 40);
  foot.node().Add<BelongsTo>();  // to the voices
  Factory::Size(CreatorUI::Hint(foot, "dialogues.line.hint"), 10, -1, 1);
  // Just a step's own line can become a random step; a variant is already part of one.
  if (place_.variant < 0) {
    CreatorUI::Button(foot, "dialogues.line.toRandom", ButtonVariant::Ghost, "add",
                      {this, &DialogueLineDialog::MakeRandom}, ControlSize::Small, "dialogues.line.toRandom.tip");
  }
  Bottom(page, *line);
  CreatorUI::Spring(*modal_->footer);
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check",
                    {this, [this] { modal_->RaiseClosing(); }});
  modal_->Hug(300, 900);
}

// Turns a stored gaze into words. It is either nobody, or the speaker prefix followed by an id,
// and whatever else is stored, an empty text too, reads as the player. An id that no speaker has
// any more gives "?".
std::string DialogueLineDialog::GazeOf(const std::string& looksAt) const {
  if (looksAt == DialogueLine::AtNobody) return QueltLoc::Get("dialogues.gaze.nobody");
  if (!looksAt.starts_with(DialogueLine::AtSpeaker)) return QueltLoc::Get("dialogues.gaze.player");
  const DialogueSpeaker* speaker =
      studio_->dialogue().Speaker(looksAt.substr(std::string_view(DialogueLine::AtSpeaker).size()));
  return speaker ? speaker->Name() : "?";
}

void DialogueLineDialog::Bottom(Node& page, const DialogueLine& line) {
  Box& bottom = CreatorUI::Row(page, "Bottom", 16, -1, Align::UpperLeft);
  const auto column = [&](const char* name, const char* key) -> Box& {
    Box& made = CreatorUI::Column(bottom, name, 6);
    FieldName(made, key);
    return made;
  };
  MotionPicker::Field(
      column("Gesture", "dialogues.line.gesture"),
      {.category = "gestures",
       .chosen = line.gesture,
       .pick = {this,
                [this](const std::string& picked) { Change([&](DialogueLine& open) { open.gesture = picked; }); }},
       .orNone = true});

  // gazes and names run side by side, so the place picked in the list is the place in gazes. With
  // characters a, b and c and a line spoken by a, gazes holds the player, b, c and nobody, and
  // picking 2 stores the prefix with c. The speaker is left out, as nobody looks at themselves.
  std::vector<std::string> gazes{DialogueLine::AtPlayer}, names;
  for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) {
    if (speaker.kind == DialogueSpeaker::Character && speaker.id != line.speaker)
      gazes.push_back(DialogueLine::AtSpeaker + speaker.id);
  }
  gazes.emplace_back(DialogueLine::AtNobody);
  for (const std::string& gaze : gazes) names.push_back(GazeOf(gaze));
  CreatorUI::Dropdown(column("LooksAt", "dialogues.line.looksAt"), names, CreatorLists::PlaceIn(gazes, line.looksAt),
                      {this, [this, gazes](int picked) {
                         Change([&](DialogueLine& open) { open.looksAt = gazes[static_cast<size_t>(picked)]; });
                       }});

  // The empty text means that the line follows the default of the dialogue. The order has to match
  // the three names given to the list.
  const std::vector<std::string> ways{"", DialogueSettings::AfterVoice, DialogueSettings::OnContinue};
  CreatorUI::Dropdown(column("MovesOn", "dialogues.line.advance"),
                      {QueltLoc::Get("dialogues.line.advance.default"), QueltLoc::Get("dialogues.advance." + ways[1]),
                       QueltLoc::Get("dialogues.advance." + ways[2])},
                      CreatorLists::PlaceIn(ways, line.advance),
                      {this, [this, ways](int picked) {
                         Change([&](DialogueLine& open) { open.advance = ways[static_cast<size_t>(picked)]; });
                       }});
}

// The old words become the first of several variants, with their voices.
void DialogueLineDialog::MakeRandom() {
  studio_->Do([&](DialogueDef& dialogue) {
    DialogueNode* node = dialogue.Node(place_.step);
    if (!node || node->type != DialogueNode::Line) return;
    // Copied before the node is changed, because the next steps empty the very fields it is read
    // from.
    const DialogueLine said = *node;
    node->type = DialogueNode::Random;
    node->variants.clear();
    node->variants.push_back(said);
    // A second, empty variant with the same speaker, ready to be written.
    node->variants.emplace_back().speaker = said.speaker;
    // The voices now belong to the first variant. Left on the node as well, they would be held
    // twice. The text and the gesture go for the same reason.
    static_cast<IVoiced&>(*node) = {};
    node->text = {};
    node->gesture.clear();
  });
  // The dialog was open for the step's own line, whose words have now moved into a variant, so it
  // closes.
  modal_->RaiseClosing();
}

}  // namespace Quelt::Creator
