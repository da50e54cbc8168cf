#pragma once
#include "app/interface/files/CsvWriter.h"
#include "base/Task.h"

namespace Quelt::Creator {

struct PastSession;

// A past session as a file: one of three tables, or a report with a block for each person.
struct SessionExport {
  enum Kind : uint8_t {
    Class,    // a row for each learner: what they reached, in how much time
    Answers,  // a row for each answer in a quiz
    Events    // a row for each thing that happened
  };
  static Task<> Csv(PastSession session, Kind kind);
  static Task<UI::CsvWriter> Table(PastSession session, Kind kind = Class);
  static Task<> Pdf(PastSession session);
};

}  // namespace Quelt::Creator
