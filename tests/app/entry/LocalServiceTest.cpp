#include "app/entry/LocalService.h"

#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>
#include <fcntl.h>

namespace {

TEST(LocalService, IsSharedAndEndsWithItsLastUser) {
  auto folder = std::filesystem::temp_directory_path() / ("quelt-shared-" + std::to_string(getpid()));
  {
    LocalService first;
    ASSERT_EQ(first.Join(folder), "");
    LocalService second;
    ASSERT_EQ(second.Join(folder), "");
    EXPECT_EQ(first.address(), second.address());
    EXPECT_TRUE(std::filesystem::exists(first.Certificate()));
  }
  // The service holds this lock until it has gone.
  int lock = open((folder / "in-use").c_str(), O_RDWR);
  EXPECT_EQ(flock(lock, LOCK_EX), 0);
  close(lock);
  LocalService again;
  EXPECT_EQ(again.Join(folder), "");
}

TEST(LocalService, SaysWhatIsWrong) {
  LocalService service;
  EXPECT_EQ(service.Join("/proc/nowhere"), "cannot write into the folder /proc/nowhere");
}

}  // namespace
