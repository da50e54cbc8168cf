/*
 * Reads a run's live scores from the room's text and tracks who has answered what. In the JSON,
 * points lie beside the record's own fields, with the player's number as the key. Of parses a run
 * again only when its text has changed. Each player's answers are a string with one character per
 * question, which Note sets and HasAnswered reads.
 */
#include "app/activity/quizzes/LivePoints.h"

#include "app/activity/quizzes/QuizRuns.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

bool LivePoints::JsonConverter::Read(LivePoints& value, const Json& from, JsonRules& rules) {
  if (!RecordKind::Of<LivePoints>().Read(&value, from, rules)) return false;
  for (const auto& [name, points] : from.items()) {
    const auto who = Numbers::ParseInt(name);
    if (who && points.is_number()) value.points[*who] = points.get<float>();
  }
  return true;
}

void LivePoints::JsonConverter::Write(const LivePoints& value, Json& to, JsonRules& rules) {
  RecordKind::Of<LivePoints>().Write(&value, to, rules);
  for (const auto& [who, points] : value.points) to[std::to_string(who)] = points;
}

const LivePoints& LivePoints::Of(const std::string& run) {
  static PerRoom<std::map<std::string, std::pair<std::string, LivePoints>>> read;
  auto& [text, points] = (*read)[run];
  if (const std::string_view now = QueltCreatorNet::RoomInfo(QuizRuns::ScoresKey + run); now != text) {
    text = now;
    points = Record::Read<LivePoints>(now).OrDefault();
  }
  return points;
}

bool LivePoints::Note(std::string& answered, size_t question) {
  // Noting question 2 in "1" first pads it to "100", then gives "101" and returns true; a second
  // time returns false.
  answered.resize(std::max(answered.size(), question + 1), '0');
  return std::exchange(answered[question], '1') != '1';
}

bool LivePoints::HasAnswered(int32_t who, size_t question) const {
  const auto found = answered.find(who);
  return found != answered.end() && question < found->second.size() && found->second[question] == '1';
}

void LivePoints::Move(int32_t from, int32_t to) {
  points[to] += std::exchange(points[from], 0);
  accounts[to] = accounts[from];
  // Answers are merged, not replaced: "01" moved onto "100" gives "110".
  const std::string before = answered[from];
  for (size_t question = 0; question < before.size(); ++question) {
    if (before[question] == '1') Note(answered[to], question);
  }
  for (auto& [review, one] : held) {
    if (one.who == std::to_string(from)) one.who = std::to_string(to);
  }
  points.erase(from);
  accounts.erase(from);
  answered.erase(from);
}

}  // namespace Quelt::Creator
