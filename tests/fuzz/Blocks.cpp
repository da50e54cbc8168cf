#include "app/blocks/language/PageDocument.h"
#include "base/data/Record.h"
#include "tests/fuzz/Fuzz.h"

// What is read of a page is written, and read again as the same.
READER(Pages, R"({"pageId":"p","variables":[{"key":"a","type":"int","default":"1"}],"roots":[{"guid":"a","x":1,"y":2,
"type":"events_click","arguments":{"n":{"type":"operators_sum","arguments":{"left":1.5}}},"body":[{"branch":[{"guid":"b",
"type":"control_if","variableKey":"a"}]}]}]})") {
  auto page = UnifiedPageDocument::Read(input);
  if (!page) return;
  std::string written = Record::Write(*page);
  auto again = UnifiedPageDocument::Read(written);
  Check(again && Record::Write(*again) == written);
}
