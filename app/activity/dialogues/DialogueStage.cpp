/*
 * Turns a line of a dialogue into looks and faces of the characters in the scene, and takes them
 * back afterwards. Cast ids go through Playing, which looks the character up at each call, so no
 * pointer is kept between calls. Look, LookAway and HideBubbles reach the whole cast through Each.
 * What Look holds stays until LookAway releases it under the same holder, so the two belong
 * together.
 */
#include "app/activity/dialogues/DialogueStage.h"

#include "app/activity/dialogues/DialogueBubble.h"
#include "content/people/FaceExpression.h"

namespace Quelt::Creator {

namespace {

// A mood that isn't in the table, such as an empty one, sets the face back to neutral, and only if
// the body has a face already.
void ShowMood(Node& body, std::string_view mood) {
  using enum FaceExpression::Mood;
  constexpr std::pair<const char*, FaceExpression::Mood> Faces[] = {{DialogueLine::Happy, Happy},
                                                                    {DialogueLine::Annoyed, Annoyed},
                                                                    {DialogueLine::Thinking, Thinking},
                                                                    {DialogueLine::Surprised, Surprised}};
  const auto found = std::ranges::find(Faces, mood, [](const auto& one) { return std::string_view(one.first); });
  if (found != std::end(Faces))
    FaceExpression::Of(body).Show(found->second);
  else if (auto* face = body.Get<FaceExpression>())
    face->Show(Neutral);
}

}  // namespace

template <class F>
void DialogueStage::Each(F call) const {
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (QueltCharacter* character = Playing(speaker.id)) call(*character);
  }
}

// Null if the speaker has no entry in the cast, if the entry is empty, which means nobody plays
// them, or if the character isn't there with a body.
QueltCharacter* DialogueStage::Playing(std::string_view speaker) const {
  const auto found = cast_.find(std::string(speaker));
  if (found == cast_.end() || found->second.empty()) return nullptr;
  QueltCharacter* character = QueltCharacter::Get(found->second);
  return character && character->Body() ? character : nullptr;
}

QueltCharacter* DialogueStage::First() const {
  QueltCharacter* first = nullptr;
  Each([&](QueltCharacter& character) { first = first ? first : &character; });
  return first;
}

// Null also for a line that a player says, even if everybody in the cast is present.
QueltCharacter* DialogueStage::SpeakerOf(const DialogueLine& line) const {
  const DialogueSpeaker* speaker = dialogue_->Speaker(line.speaker);
  return speaker && speaker->kind == DialogueSpeaker::Character ? Playing(speaker->id) : nullptr;
}

void DialogueStage::Look(const DialogueLine& line, Node* listener) const {
  const QueltCharacter* speaker = SpeakerOf(line);
  Node* at = listener;
  if (line.looksAt == DialogueLine::AtNobody) {
    at = nullptr;
  } else if (line.looksAt.starts_with(DialogueLine::AtSpeaker)) {
    // What follows the prefix is the id of a speaker. If that one isn't here, `at` stays the
    // listener.
    const auto* other =
        Playing(std::string_view(line.looksAt).substr(std::string_view(DialogueLine::AtSpeaker).size()));
    if (other) at = &other->Head();
  }
  Each([&](QueltCharacter& character) {
    // The speaker looks at `at`, the others at the speaker's head. If no character says the line,
    // they all look at the listener.
    character.HoldLook(QueltCharacter::LookHolder::Dialogue, &character == speaker ? at
                                                             : speaker             ? &speaker->Head()
                                                                                   : listener);
    ShowMood(*character.Body(), &character == speaker ? line.mood : "");
  });
}

void DialogueStage::LookAway() const {
  Each([](QueltCharacter& character) {
    character.ReleaseLook(QueltCharacter::LookHolder::Dialogue);
    ShowMood(*character.Body(), "");
  });
}

void DialogueStage::HideBubbles(const QueltCharacter* but) const {
  Each([&](QueltCharacter& character) {
    if (&character != but) DialogueBubble::Hide(*character.Body());
  });
}

}  // namespace Quelt::Creator
