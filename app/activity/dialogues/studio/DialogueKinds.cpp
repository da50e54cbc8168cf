/*
 * Gives the look that steps, endings and speakers share in the studio: an icon and a colour for a
 * type, a tone or a speaker. Palette is the one table behind it; Of searches it, and the chips
 * take icon and colour from there. The map also walks Palette itself to fill its dock and its list
 * of new steps, so a change to the table shows in all of these places.
 */
#include "app/activity/dialogues/studio/DialogueKinds.h"

#include "app/interface/panels/MapCard.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr Color Cyan{0.404f, 0.910f, 0.976f, 1}, Violet{0.769f, 0.710f, 0.992f, 1}, Yellow{0.988f, 0.827f, 0.302f, 1},
    Green{0.431f, 0.906f, 0.718f, 1}, Blue{0.576f, 0.773f, 0.992f, 1}, Red{0.992f, 0.643f, 0.686f, 1},
    Grey{0.714f, 0.780f, 0.839f, 1}, OnSpeaker{0.024f, 0.133f, 0.165f, 1};
}  // namespace

// The order counts: Of falls back to the first entry, so Line has to stay first, and the dock and
// the picker list the kinds in this order. A kind with false at its end is left out of both, but a
// step of that type still gets its own icon and colour through Of.
const std::array<DialogueKinds::Kind, 7> DialogueKinds::Palette{{{DialogueNode::Line, "forum", Cyan},
                                                                 {DialogueNode::Choice, "conversion_path", Violet},
                                                                 {DialogueNode::Condition, "route", Yellow},
                                                                 {DialogueNode::Action, "bolt", Green},
                                                                 {DialogueNode::Question, "quiz", Blue, false},
                                                                 {DialogueNode::Random, "shuffle", Cyan},
                                                                 {DialogueNode::End, "flag", Red}}};

const DialogueKinds::Kind& DialogueKinds::Of(std::string_view type) {
  const auto found = std::ranges::find(Palette, type, &Kind::type);
  return found == Palette.end() ? Palette[0] : *found;
}

std::string DialogueKinds::Name(std::string_view type) { return QueltLoc::Get("dialogues.node." + std::string(type)); }

Color DialogueKinds::Tone(std::string_view tone) {
  return tone == DialogueNode::Success ? Green : tone == DialogueNode::Failure ? Red : Grey;
}

Label& DialogueKinds::Tint(Label& label, Color colour) {
  // A label without the themed part just takes the colour.
  if (auto* themed = label.node().Get<UI::QueltThemedText>()) themed->manageColor = false;
  label.SetColor(colour);
  return label;
}

Image& DialogueKinds::Chip(Node& parent, std::string_view type, float size) {
  const Kind& kind = Of(type);
  return MapCard::AddSign(parent, kind.icon, kind.colour, size);
}

Image& DialogueKinds::EndChip(Node& parent, std::string_view tone, float size) {
  // The icon is that of End, but its red is not used: an ending that is neither success nor
  // failure gets a grey flag.
  return MapCard::AddSign(parent, Of(DialogueNode::End).icon, Tone(tone), size);
}

// No speaker at all gives the same colour as a character, so null is allowed here and in
// SpeakerDot.
Color DialogueKinds::SpeakerColour(const DialogueSpeaker* speaker) {
  if (speaker && speaker->kind == DialogueSpeaker::Narrator) return Violet;
  return speaker && speaker->IsPlayer() ? Yellow : Cyan;
}

Image& DialogueKinds::SpeakerDot(Node& parent, const DialogueSpeaker* speaker, float size) {
  Image& dot = CreatorUI::Dot(parent, SpeakerColour(speaker), size);
  std::string letter;
  // Runs at most once, to take the first whole character rather than the first byte, which may be
  // just a part of a letter. An empty name leaves letter empty, and the dot shows "?".
  for (char32_t first : Text::Characters(speaker ? speaker->Name() : "")) {
    Text::Add(letter, Text::Upper(first));
    break;
  }
  Label& words = CreatorUI::Words(dot, letter.empty() ? "?" : letter, TextRole::Caption);
  words.SetBold(true).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  Tint(words, OnSpeaker).pointerTarget = false;
  Factory::Stretch(words.box());
  return dot;
}

}  // namespace Quelt::Creator
