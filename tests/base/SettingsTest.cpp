/*
 * Checks that settings outlive a run through their file and that credentials don't when there is
 * no secret service. PerRunState::EndRun stands in for a restart: it drops what is in memory, so
 * the next read has to come from the file.
 */
#include <gtest/gtest.h>

#include "base/PerRun.h"
#include "base/data/Credentials.h"
#include "base/data/Files.h"
#include "base/data/Settings.h"

namespace {
std::string Path() { return Files::Data() + "/settings.json"; }
}  // namespace

TEST(Settings, LastFromRunToRun) {
  Settings::SetText("QUELT.Language", "fr\n\"é\"");
  Settings::SetInt("count", 3);
  Settings::SetFloat("volume", 1);
  Settings::SetInt("gone", 1);
  Settings::Remove("gone");
  ASSERT_TRUE(Settings::Save());
  Settings::SetInt("count", 4);  // never saved
  // Drops the unsaved 4, so the saved 3 comes back.
  PerRunState::EndRun();
  EXPECT_EQ(Settings::Text("QUELT.Language"), "fr\n\"é\"");
  EXPECT_EQ(Settings::Int("count"), 3);
  EXPECT_EQ(Settings::Float("volume"), 1);
  EXPECT_EQ(Settings::Int("volume", 9), 9) << "a number of another sort counts as none";
  EXPECT_FALSE(Settings::Has("gone"));
  PerRunState::EndRun();
  Files::Remove(Path());
}

TEST(Settings, SurviveADamagedFile) {
  struct Case {
    const char *file, *kept;
  };
  // Entries that can still be read are kept: a file cut off inside "c" still yields a and b.
  // Values that aren't text, such as a list or null, read as empty.
  for (const Case& c :
       std::initializer_list<Case>{{"{\n  \"a\": \"one\",\n  \"b\": \"two\",\n  \"c\": \"thr", "one two "},
                                   {"{\n  \"a\": \"one\",\n\x01\x02\xFF,\n  \"c\": \"three\"\n}\n", "one  three"},
                                   {"", "  "},
                                   {"[1]", "  "},
                                   {"{\"a\":[1],\"b\":\"two\",\"c\":null}", " two "}}) {
    Files::Write(Path(), c.file);
    EXPECT_EQ(Settings::Text("a") + " " + Settings::Text("b") + " " + Settings::Text("c"), c.kept);
    Settings::SetInt("new", 1);
    // Saving must work again after any of these files.
    EXPECT_TRUE(Settings::Save());
    PerRunState::EndRun();
    EXPECT_EQ(Settings::Int("new"), 1);
    PerRunState::EndRun();
  }
  // The last row is a proper object, so the copy set aside is still the one from the row before.
  EXPECT_EQ(Files::Read(Path() + ".damaged"), "[1]");
  Files::Remove(Path());
}

TEST(Credentials, StayInMemoryWithoutASecretService) {
  Credentials::Set("token", "s3cret");
  EXPECT_EQ(Credentials::Get("token"), "s3cret");
  Credentials::Remove("token");
  EXPECT_EQ(Credentials::Get("token"), "");
  Credentials::Set("token", "s3cret");
  PerRunState::EndRun();
  EXPECT_EQ(Credentials::Get("token"), "");
  PerRunState::EndRun();
}
