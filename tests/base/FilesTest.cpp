/*
 * Checks that files are replaced or extended completely or left as they were, even when the disk
 * is full. It also covers what Read refuses and how the profile chooses the data folder. Room and
 * profile are shared settings, so the tests put them back.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/data/Files.h"

TEST(Files, AreWrittenWholeOrNotAtAll) {
  std::string path = Files::Data() + "/deep/er/file.txt";
  EXPECT_FALSE(Files::Read(path));
  // The length is given because a plain literal would end at the zero byte.
  ASSERT_TRUE(Files::Write(path, std::string("first\0second", 12), Files::Lasting));
  ASSERT_TRUE(Files::Write(path, "second"));
  EXPECT_EQ(Files::Read(path), "second");
  EXPECT_EQ(Files::List(Files::Data() + "/deep/er"), std::vector<std::string>{"file.txt"});
  EXPECT_FALSE(Files::Write(path + "/below", "x")) << "a file is no folder";
  EXPECT_FALSE(Files::Write(Files::Data() + "/deep", "x"));
  EXPECT_EQ(Files::List(Files::Data() + "/deep"), std::vector<std::string>{"er"}) << "nothing is left aside";
  // The file holds six bytes, one more than this limit.
  EXPECT_FALSE(Files::Read(path, 5));
  EXPECT_FALSE(Files::Read(Files::Data()));
  std::string pipe = Files::Data() + "/pipe";
  // Opening a pipe for reading normally blocks until somebody writes to it.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_FALSE(Files::Read(pipe)) << "and it must not wait for a writer";
  EXPECT_TRUE(Files::Remove(Files::Data() + "/deep"));
  EXPECT_FALSE(Files::Exists(path));
}

TEST(Files, AFullDiskSpoilsNothing) {
  std::string path = Files::Data() + "/list.txt";
  ASSERT_TRUE(Files::Append(path, "one\n"));
  EXPECT_FALSE(Files::WasFull());
  // The first append uses four of the six bytes; the two left are too few for either later write.
  Files::SetRoom(6);
  EXPECT_TRUE(Files::Append(path, "two\n"));
  EXPECT_FALSE(Files::Append(path, "three\n"));
  EXPECT_FALSE(Files::Write(path, "three"));
  Files::SetRoom(INT64_MAX);
  EXPECT_TRUE(Files::WasFull());
  // Asking clears the answer, so one full disk is reported once.
  EXPECT_FALSE(Files::WasFull());
  EXPECT_EQ(Files::Read(path), "one\ntwo\n");
}

TEST(Files, FollowTheProfile) {
  std::string usual = Files::Data();
  // A plain name becomes a suffix of the folder, while a full path is the folder itself.
  Files::UseProfile("second");
  EXPECT_TRUE(Files::Data().ends_with("/quelt-second"));
  Files::UseProfile("/tmp/here");
  EXPECT_EQ(Files::Temporary(), "/tmp/here/temporary");
  Files::UseProfile("");
  EXPECT_EQ(Files::Data(), usual);
}
