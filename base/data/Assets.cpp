/*
 * Finds the folders of shipped and of built files from the place of the running executable, once
 * on first use, and reads shipped files by name.
 */
#include "base/data/Assets.h"

#include <cstdlib>
#include <filesystem>

#include "base/data/Files.h"

namespace fs = std::filesystem;

// Beside the program or above it: it runs from its build folder as well as from where it was installed.
const std::string& Assets::Folder() {
  static const std::string folder = [] {
    if (const char* chosen = std::getenv("QUELT_ASSETS")) return std::string(chosen);
    std::error_code error;
    // If the link can't be read, the path is empty, the loop is skipped and the relative folder at
    // the end is used.
    for (fs::path at = fs::read_symlink("/proc/self/exe", error).parent_path(); !at.empty(); at = at.parent_path()) {
      for (const char* place : {"assets", "share/quelt/assets"}) {
        if (fs::is_directory(at / place, error)) return (at / place).string();
      }
      // The root is its own parent, so without this the loop would never end.
      if (at == at.parent_path()) break;
    }
    return std::string("assets");
  }();
  return folder;
}

std::string Assets::Path(const std::string& name) { return Folder() + "/" + name; }

std::optional<std::string> Assets::Read(const std::string& name) { return Files::Read(Path(name)); }

std::string Assets::Made(const std::string& name) {
  static const fs::path above = [] {
    std::error_code error;
    const fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path().parent_path();
    // /opt/bin/app gives /opt/share/quelt if that is a folder, else /opt.
    return fs::is_directory(folder / "share/quelt", error) ? folder / "share/quelt" : folder;
  }();
  return (above / name).string();
}
