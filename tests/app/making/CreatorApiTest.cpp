/*
 * Checks how a raw web answer becomes a reply that its caller can act on, and how records of
 * documents are read from imperfect JSON. The first test hands made-up answers straight to the
 * reader, so no server is needed. The others read a record, look at its fields or write it back,
 * and take references such as "pdf:12" apart.
 */
#include <gtest/gtest.h>

#include "app/activity/documents/DocDef.h"
#include "app/backend/client/QueltCreatorApi.h"

using namespace Quelt::Creator;

TEST(CreatorApi, SaysInOneWordWhatCameOfARequest) {
  // One answer and what must come of it. The word in reason is not enough to tell whether an
  // answer was lost: "not_ready" stands beside both values of lost.
  struct Case {
    const char* what;
    int status;
    const char* body;
    bool ok;
    const char *reason, *error;
    bool lost;
  };
  // A body that can be read goes before the status: "success":true is ok even with a 500. Without
  // "success", an object is judged by its status, so {"a":1} is ok with 200 and lost with 500.
  for (const Case& it : {
           Case{"nobody answers", 0, "", false, "offline", "no way", true},
           {"a page of HTML", 404, " <html>", false, "not_ready", "no way", false},
           {"a hotel's page", 200, "<html>", false, "not_ready", "", true},
           {"nothing at all", 200, "", false, "not_ready", "", true},
           {"half of an answer", 200, R"({"success":tr)", false, "not_ready", "", true},
           {"a list", 200, "[1]", false, "not_ready", "", true},
           {"success", 200, R"( {"success":true,"data":{"id":5}})", true, "", "", false},
           {"success counts more than the status", 500, R"({"success":true})", true, "", "", false},
           {"a refusal with a word", 409, R"({"success":false,"reason":"in_use"})", false, "in_use", "", false},
           {"no such route", 404, R"({"success":false})", false, "not_ready", "", false},
           {"a refusal without", 403, R"({"success":false,"message":"No."})", false, "failed", "No.", false},
           {"a sentence", 400, R"({"error":"Wrong."})", false, "failed", "Wrong.", false},
           {"a fault of the server", 200, R"({"error":true,"details":"disk"})", false, "failed", "", false},
           {"an object", 200, R"({"a":1})", true, "", "", false},
           {"an object with a bad status", 500, R"({"a":1})", false, "failed", "", true},
       }) {
    const bool connected = it.status > 0;
    // Each failed status carries "no way" as its transport error, so an empty error in the table
    // shows that the reader dropped it.
    const auto reply = QueltCreatorApi::Read({.body = it.body,
                                              .error = connected && it.status < 400 ? "" : "no way",
                                              .status = it.status,
                                              .connected = connected,
                                              .succeeded = connected && it.status < 400});
    EXPECT_EQ(reply.ok, it.ok) << it.what;
    EXPECT_EQ(reply.reason, it.reason) << it.what;
    EXPECT_EQ(reply.error, it.error) << it.what;
    EXPECT_EQ(reply.Lost(), it.lost) << it.what;
  }
}

TEST(DocumentRecords, ReadWhatTheBackendMakesOfEmptyObjects) {
  // Whatever isn't an object must be read as an empty one and written back as {}, without failing
  // the whole block.
  for (const char* reveal : {"[]", "null", "\"no\"", "[1,2]", "{}"}) {
    auto block = Record::Read<SceneDocsBlock>(R"({"kbs":["a"],"reveal":)" + std::string(reveal) + "}");
    ASSERT_TRUE(block) << reveal << ": " << block.why;
    EXPECT_EQ(Record::Write(*block), R"({"kbs":["a"],"reveal":{},"keepReading":false})") << reveal;
  }
  const auto document = Record::Read<DocDef>(R"({"languages":["de"],"kind":"knowledge","title":[]})");
  ASSERT_TRUE(document) << document.why;
  EXPECT_EQ(document->languages, std::vector<std::string>{"de"});
  EXPECT_EQ(document->Name(), "Knowledge base without a name");
}

TEST(DocumentRecords, NameDocumentsByReferences) {
  EXPECT_EQ(DocRef::SheetId("sheet:doc_a"), "doc_a");
  EXPECT_EQ(DocRef::SheetId("pdf:1"), "");
  EXPECT_EQ(DocRef::PdfId("pdf:12"), 12);
  // 0 stands for no PDF, be it a missing number, letters or another kind of reference.
  for (const char* none : {"pdf:", "pdf:x", "sheet:1", ""}) EXPECT_EQ(DocRef::PdfId(none), 0) << none;
}
