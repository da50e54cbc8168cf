#include "app/activity/dialogues/studio/DialogueCardLook.h"

#include <algorithm>
#include <cmath>

#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr size_t MostLines = 3;

// How many lines a text takes, which are broken between words.
size_t LinesOf(std::string_view text) {
  const size_t most = UI::QueltPhoneSize::IsPhone() ? 22 : 28;  // letters
  size_t lines = 1, filled = 0;
  while (!text.empty()) {
    const size_t end = std::min(text.find(' '), text.size()), letters = Text::Length(text.substr(0, end));
    if (filled > 0 && filled + 1 + letters > most) {
      ++lines;
      filled = 0;
    }
    filled += letters + (filled > 0);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

std::string Who(const DialogueDef& dialogue, const DialogueNode& node) {
  const DialogueSpeaker* speaker = dialogue.Speaker(node.speaker);
  std::string who = speaker ? speaker->Name() : QueltLoc::Get("dialogues.speaker.none");
  if (!node.mood.empty() && node.mood != DialogueLine::Neutral)
    who += " · " + Text::Lower(QueltLoc::Get("dialogues.mood." + node.mood));
  return who;
}

}  // namespace

DialogueCardLook DialogueCardLook::Of(const DialogueStudio& studio, const DialogueNode& node, float zoom) {
  const DialogueDef& dialogue = studio.dialogue();
  const std::string& language = studio.language();
  DialogueCardLook look{.type = node.type, .head = DialogueKinds::Name(node.type)};
  look.selected = studio.selected() == node.id;
  if (look.selected) {
    constexpr float Farthest = 0.5f, Nearest = 0.88f;  // from closer by, it stays as large
    const float seen = std::clamp(zoom, Farthest, Nearest);
    const float finger = UI::QueltFingerSize::Millimetres(studio.window().stage().node(), UI::QueltFingerSize::Row);
    look.rowStep = std::max(RowStep, finger / seen);
  }
  const std::vector<std::string> exits = node.Exits();
  look.plainExit = exits == std::vector<std::string>{""};
  for (const std::string& port : exits) {
    if (dialogue.Next(node.id, port).empty()) look.open.push_back(port);
  }
  if (node.type == DialogueNode::Choice) {
    look.head = QueltLoc::Get("dialogues.script.picks");
    for (const DialogueReply& reply : node.replies)
      look.rows.push_back({reply.id, reply.id, DialogueWording::In(language, reply.text)});
    if (node.replies.empty()) look.lines = {QueltLoc::Get("dialogues.choice.noReplies")};
  } else if (node.type == DialogueNode::Condition) {
    look.head = DialogueWording::Describe(dialogue, node.condition);
    for (const char* port : {DialogueNode::Yes, DialogueNode::No})
      look.rows.push_back({port, "", QueltLoc::Get(std::string("dialogues.port.") + port)});
  } else if (node.type == DialogueNode::Action) {
    for (const DialogueAction& action : node.actions) {
      if (look.lines.size() < MostLines) look.lines.push_back(DialogueWording::Describe(dialogue, action));
    }
    if (node.actions.empty()) look.lines = {QueltLoc::Get("dialogues.action.none")};
  } else if (node.type == DialogueNode::Random) {
    const int count = static_cast<int>(node.variants.size());
    look.head = QueltLoc::Plural("dialogues.random.variants", count, {count});
    for (const DialogueLine& variant : node.variants) {
      if (look.lines.size() < 2) look.lines.push_back("·  " + DialogueWording::In(language, variant.text));
    }
  } else if (node.type == DialogueNode::Question) {
    look.lines = {QueltLoc::Get("dialogues.node.question.soon")};
  } else if (node.type == DialogueNode::End) {
    look.head = node.outcome.empty() ? QueltLoc::Get("dialogues.end.noOutcome") : node.outcome;
    look.tone = node.tone;
  } else {
    look.head = Who(dialogue, node);
    look.lines = {DialogueWording::In(language, node.text)};
  }
  return look;
}

float DialogueCardLook::LineHeight() { return UI::QueltPhoneSize::IsPhone() ? 25 : 22; }

float DialogueCardLook::Height() const {
  float height = Pad + HeadHeight + Pad;
  if (!rows.empty()) return height + Gap - BetweenRows + static_cast<float>(rows.size()) * rowStep;
  size_t count = lines.size();
  if (type == DialogueNode::Line) count = std::min(LinesOf(lines[0]), MostLines);
  return count > 0 ? height + Gap + static_cast<float>(count) * LineHeight() : height;
}

std::optional<Vector2> DialogueCardLook::Exit(std::string_view port) const {
  if (port.empty()) return plainExit ? std::optional(Vector2{Width(), EntryY}) : std::nullopt;
  const auto row = std::ranges::find(rows, port, &Row::port);
  if (row == rows.end()) return std::nullopt;
  return Vector2{Width(), Pad + HeadHeight + Gap + RowHeight() / 2 + static_cast<float>(row - rows.begin()) * rowStep};
}

}  // namespace Quelt::Creator
