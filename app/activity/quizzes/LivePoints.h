#pragma once
#include <cstdint>
#include <map>

#include "base/data/Record.h"

namespace Quelt::Creator {

// The points of a live run, and what they go by. The room keeps it under "qz.s." and the run: what people have stands
// there under their numbers, "3", right beside the other members.
struct LivePoints {
  struct Held {        // an answer that a host reads
    std::string who;   // the number of whose it is
    float points = 0;  // what waits for the host; below 0: what the answer had at once
    FIELDS(who, points)
  };
  std::map<int32_t, float> points;          // by number; 0 outside a room
  std::map<int32_t, std::string> accounts;  // whose number it is
  std::map<int32_t, std::string> answered;  // which questions they have answered: "101"
  ByName<Held> held;                        // by the answer's name for the host
  FIELDS(Named("_who", accounts), Named("_got", answered), Named("_held", held))

  struct JsonConverter {
    static bool Read(LivePoints& value, const Json& from, JsonRules& rules);
    static void Write(const LivePoints& value, Json& to, JsonRules& rules);
  };

  static const LivePoints& Of(const std::string& run);  // as the room has them; good until they change

  // Notes a question, by its place, among those that are answered. False if it was there: it counts once.
  static bool Note(std::string& answered, size_t question);
  bool HasAnswered(int32_t who, size_t question) const;
  void Move(int32_t from, int32_t to);  // somebody has another number now
};

}  // namespace Quelt::Creator
