#pragma once
#include <optional>

#include "base/data/Merge.h"

// The properties of an element, as everybody in the room shares them. They travel as one text. What was changed here is
// laid over the texts of others who haven't heard of it yet: so two people can change different things at once.
class SharedProps {
 public:
  static constexpr double GuardSeconds = 5;  // how long others may take to hear of a change

  // None until somebody set them in this room: until then the element's record has them.
  const std::optional<std::string>& text() const { return text_; }

  // Changed here. `saidAt`: when, by the room's clock. What others have set later takes its place, also if the room
  // hears of ours only then.
  void Set(const std::string& before, std::string text, uint64_t saidAt = 0);
  // The room told them. True: it has to hear `text()` once more, for something was missing.
  bool Hear(std::string text, bool ours, uint64_t at = 0);

 private:
  struct Change : Merge::Change {
    std::vector<Json> older;  // what stands there where nobody has heard of it
    uint64_t saidAt = 0;      // 0 once the room has told it
    double heard = -1;        // when the room told it
  };
  bool LayOver(Json& theirs, uint64_t at);  // whether anything was missing there
  void NoteNewEntries(const std::string& told);

  std::optional<std::string> text_;
  std::string said_;  // the last text that went out from here
  std::vector<Change> mine_;
};
