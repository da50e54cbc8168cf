/*
 * Finds the assets folder once, at the first use, and reads files from it whole. Path and Read
 * both go through Folder, so a later change of QUELT_ASSETS has no effect.
 */
#include "base/Assets.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

// Beside the program or above it: it runs from its build folder as well as from where it was installed.
const std::string& Assets::Folder() {
  static const std::string folder = [] {
    if (const char* chosen = std::getenv("QUELT_ASSETS")) return std::string(chosen);
    std::error_code error;
    for (fs::path at = fs::read_symlink("/proc/self/exe", error).parent_path(); !at.empty(); at = at.parent_path()) {
      if (fs::is_directory(at / "assets", error)) return (at / "assets").string();
      // The root is its own parent, so the loop would never end without this.
      if (at == at.parent_path()) break;
    }
    return std::string("assets");
  }();
  return folder;
}

std::string Assets::Path(const std::string& name) { return Folder() + "/" + name; }

std::optional<std::string> Assets::Read(const std::string& name) {
  // Opened at its end, so that tellg gives the size.
  std::ifstream file(Path(name), std::ios::binary | std::ios::ate);
  if (!file) return {};
  std::string bytes(static_cast<size_t>(file.tellg()), '\0');
  file.seekg(0);
  file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  if (!file) return {};
  return bytes;
}
