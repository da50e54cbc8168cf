#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// Tests keep their settings and files in a folder of their own, gone when they end.
int main(int count, char** values) {
  testing::InitGoogleTest(&count, values);
  std::string folder = std::filesystem::temp_directory_path() / "quelt-test-XXXXXX";
  if (!mkdtemp(folder.data())) return 1;
  setenv("QUELT_DATA", folder.c_str(), 1);
  setenv("QUELT_SECRETS", "memory", 1);
  setenv("QUELT_PASSWORDS", "quick", 1);
  int result = RUN_ALL_TESTS();
  std::filesystem::remove_all(folder);
  return result;
}
