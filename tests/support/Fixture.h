#pragma once
#include <filesystem>
#include <string>

// The path of a file that stands beside the tests: `Fixture("engine/film/rising.mp4")`.
inline std::string Fixture(const std::string& name) {
  namespace fs = std::filesystem;
  for (fs::path at = fs::read_symlink("/proc/self/exe").parent_path(); at != at.root_path(); at = at.parent_path()) {
    if (fs::exists(at / "tests" / "support")) return (at / "tests" / name).string();
  }
  return name;
}
