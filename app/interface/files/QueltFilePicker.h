#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "base/Event.h"

namespace Quelt::UI {

struct PickedFile {
  std::string name;  // without its folders
  std::vector<uint8_t> bytes;
};

// The one way to open and save files on this device.
class QueltFilePicker {
 public:
  using Paths = std::vector<std::string>;
  using Extensions = std::vector<std::string>;  // with their dot; none for all files

  // `chosen` gets one path; of `ChooseFiles` at least one. `dropped` hears that the user changed their mind.
  static void ChooseFile(Action<const Paths&> chosen, Action<> dropped = {}, std::string folder = {},
                         Extensions extensions = {});
  static void ChooseFiles(Action<const Paths&> chosen, Action<> dropped = {}, std::string folder = {},
                          Extensions extensions = {});
  // Reads them as well. What can't be read is named in a toast and left out; nothing is called when none is left.
  static void PickFiles(bool multiple, Extensions extensions, Action<const std::vector<PickedFile>&> picked);
  // `done` is always called once: with the path, or with nothing when it was not saved.
  static void SaveBytes(std::string fileName, std::string bytes, std::string_view type,
                        Action<const std::string&> done);
  static void SaveText(std::string fileName, std::string_view text, std::string_view type,
                       Action<const std::string&> done);

  // Folders that people know by name.
  struct Place {
    std::string name, icon, path;
  };
  static std::vector<Place> Places();
  static Place SamplePictures();   // come with the program
  static std::string Documents();  // empty where there is none
};

}  // namespace Quelt::UI
