#include "app/older/training/DeviceFile.h"

#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/SceneData.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"

namespace DeviceFile {

// Letters, digits, blanks and dashes stay as they are. All else in ASCII becomes %XX, the underscore too: it separates
// the space from the scene.
std::string SafeName(std::string_view name) {
  constexpr size_t Longest = 100;  // bytes; two such names and an ending fit into what file systems allow
  constexpr std::string_view Digits = "0123456789ABCDEF";
  std::string safe;
  for (const char byte : name) {
    const auto code = static_cast<unsigned char>(byte);
    const bool plain = code >= 0x80 || (code >= '0' && code <= '9') || ((code | 32) >= 'a' && (code | 32) <= 'z') ||
                       byte == ' ' || byte == '-';
    if (plain)
      safe += byte;
    else
      safe.append({'%', Digits[code >> 4], Digits[code & 15]});
  }
  if (safe.size() <= Longest) return safe;
  constexpr size_t Marked = 16;  // what tells long names apart that begin alike
  return Text::Repaired(safe.substr(0, Longest - Marked - 3)) + "%" + Text::Hex(Hash::Sha256(name)).substr(0, Marked);
}

std::string Path(std::string_view folder) {
  const SceneData* scene = SceneData::instance.Get();
  if (!scene) return {};
  return Files::Data() + "/" + std::string(folder) + "/" + SafeName(PersonMemory::Who()) + "/" +
         SafeName(scene->tpName) + "_" + SafeName(scene->sceneName) + ".json";
}

std::vector<std::string> Lines(const std::string& path) {
  std::vector<std::string> lines;
  const std::string content = Files::Read(path).value_or("");
  for (size_t at = 0; at < content.size();) {
    const size_t end = std::min(content.find('\n', at), content.size());
    std::string line = Text::Trim(std::string_view(content).substr(at, end - at));
    if (!line.empty()) lines.push_back(std::move(line));
    at = end + 1;
  }
  return lines;
}

}  // namespace DeviceFile
