#pragma once
#include "app/interface/files/CsvWriter.h"
#include "base/Task.h"

namespace Quelt::Creator {

struct PastSession;

// A past session as a file: a table of who reached what and of all events, or a report with a block for each person.
struct SessionExport {
  static Task<> Csv(PastSession session);
  static Task<UI::CsvWriter> Table(PastSession session);
  static Task<> Pdf(PastSession session);
};

}  // namespace Quelt::Creator
