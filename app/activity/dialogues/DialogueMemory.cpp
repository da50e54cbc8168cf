/*
 * Keeps the lines a person has heard, what they picked and how dialogues ended. Heard lines are
 * read from PersonMemory when a dialogue is first asked about, and each new one is written back
 * there as one text joined by commas. Picks and endings are held in memory alone, and Enter drops
 * them when the room changes.
 */
#include "app/activity/dialogues/DialogueMemory.h"

#include <map>
#include <set>
#include <vector>

#include "app/backend/session/PersonMemory.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr size_t MostKept = 400;  // lines of a dialogue that are remembered for good

// The set answers lookups and refuses duplicates, the list keeps the order for the stored text.
// Both must hold the same ids, so lines go in through Add.
struct HeardLines {
  std::vector<std::string> inOrder;
  std::set<std::string, std::less<>> all;
  void Add(std::string node) {
    if (all.insert(node).second) inOrder.push_back(std::move(node));
  }
};
struct Ending {
  std::string outcome;
  float points = 0;
};
struct Remembered {
  std::map<std::string, HeardLines> heard;
  std::map<std::pair<std::string, std::string>, std::string> picked;  // by dialogue and choice
  std::map<std::string, Ending> endings;
  std::string room;
};
PerPerson<Remembered> memory;

std::string KeyOf(const std::string& dialogue) { return "quelt.dialogue.heard." + dialogue; }

// Loads the stored lines once per dialogue, when its entry is created. Ids are split at commas, so
// an id must not contain one.
HeardLines& LinesOf(const std::string& dialogue) {
  auto [found, isNew] = memory->heard.try_emplace(dialogue);
  if (isNew) {
    for (std::string& node : Text::Split(PersonMemory::Text(KeyOf(dialogue)), ",")) {
      if (!node.empty()) found->second.Add(std::move(node));
    }
  }
  return found->second;
}

}  // namespace

bool DialogueMemory::Heard(const std::string& dialogue, const std::string& node) {
  return LinesOf(dialogue).all.contains(node);
}

void DialogueMemory::Hear(const std::string& dialogue, const std::string& node) {
  HeardLines& lines = LinesOf(dialogue);
  const size_t before = lines.inOrder.size();
  lines.Add(node);
  // A line heard before changes nothing. The 400th line is still stored, but the 401st counts as
  // heard only as long as this memory lasts.
  if (lines.inOrder.size() == before || before >= MostKept) return;
  PersonMemory::SetText(KeyOf(dialogue), Text::Join(lines.inOrder, ","));
}

void DialogueMemory::Pick(const std::string& dialogue, const std::string& choice, const std::string& reply) {
  memory->picked[{dialogue, choice}] = reply;
}

std::string DialogueMemory::PickedAt(const std::string& dialogue, const std::string& choice) {
  const auto found = memory->picked.find({dialogue, choice});
  return found == memory->picked.end() ? std::string() : found->second;
}

void DialogueMemory::End(const std::string& dialogue, const std::string& outcome, float points) {
  memory->endings[dialogue] = {outcome, points};
}

void DialogueMemory::Forget() {
  memory->picked.clear();
  memory->endings.clear();
}

void DialogueMemory::Enter(const std::string& room) {
  // Entering the same room again keeps its picks and endings. Heard lines stay in either case.
  if (std::exchange(memory->room, room) != room) Forget();
}

std::optional<std::string> DialogueMemory::LastOutcome(const std::string& dialogue) {
  const auto found = memory->endings.find(dialogue);
  return found == memory->endings.end() ? std::nullopt : std::optional(found->second.outcome);
}

// 0 can also mean that the dialogue never ended; LastOutcome tells the two apart.
float DialogueMemory::Points(const std::string& dialogue) {
  const auto found = memory->endings.find(dialogue);
  return found == memory->endings.end() ? 0 : found->second.points;
}

}  // namespace Quelt::Creator
