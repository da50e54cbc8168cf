#include "app/activity/dialogues/DialogueStage.h"

#include "app/activity/dialogues/DialogueBubble.h"
#include "engine/animation/Animator.h"

namespace Quelt::Creator {

template <class F>
void DialogueStage::Each(F call) const {
  for (const DialogueSpeaker& speaker : dialogue_->speakers) {
    if (QueltCharacter* character = Playing(speaker.id)) call(*character);
  }
}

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

QueltCharacter* DialogueStage::SpeakerOf(const DialogueLine& line) const {
  const DialogueSpeaker* speaker = dialogue_->Speaker(line.speaker);
  return speaker && speaker->kind == DialogueSpeaker::Character ? Playing(speaker->id) : nullptr;
}

Node* DialogueStage::HeadOf(const QueltCharacter& character) {
  const Animator* animator = character.Body() ? character.Body()->Below<Animator>() : nullptr;
  Node* head = animator && animator->IsHuman() ? animator->Bone(HumanBone::Head) : nullptr;
  return head ? head : &character.node();
}

void DialogueStage::Look(const DialogueLine& line, Node* listener) const {
  const QueltCharacter* speaker = SpeakerOf(line);
  Node* at = listener;
  if (line.looksAt == DialogueLine::AtNobody) {
    at = nullptr;
  } else if (line.looksAt.starts_with(DialogueLine::AtSpeaker)) {
    const auto* other =
        Playing(std::string_view(line.looksAt).substr(std::string_view(DialogueLine::AtSpeaker).size()));
    if (other) at = HeadOf(*other);
  }
  Each([&](QueltCharacter& character) {
    character.PrivateLookOn = true;
    character.PrivateLook = &character == speaker ? at : speaker ? HeadOf(*speaker) : listener;
  });
}

void DialogueStage::LookAway() const {
  Each([](QueltCharacter& character) {
    character.PrivateLookOn = false;
    character.PrivateLook = nullptr;
  });
}

void DialogueStage::HideBubbles(const QueltCharacter* but) const {
  Each([&](QueltCharacter& character) {
    if (&character != but) DialogueBubble::Hide(*character.Body());
  });
}

}  // namespace Quelt::Creator
