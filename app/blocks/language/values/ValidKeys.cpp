/*
 * Turns the stored names of keys and controller buttons into what a script waits for. Names and
 * Named both read one list, which is built at its first use and unchanged afterwards, and whose
 * order must stay as it is.
 */
#include "app/blocks/language/values/ValidKeys.h"

#include "base/Text.h"

namespace {

struct NamedKey {
  std::string name;
  ValidKeys key;
};

// W came last, when stored pages already had the numbers of the others.
const std::vector<NamedKey>& All() {
  static const std::vector<NamedKey> all = [] {
    std::vector<NamedKey> keys{{"Any", {}},
                               {"Space", {Key::Space}},
                               {"DownArrow", {Key::Down}},
                               {"LeftArrow", {Key::Left}},
                               {"RightArrow", {Key::Right}},
                               {"UpArrow", {Key::Up}}};
    auto letter = [&](char name) {
      // Counts on the letters following each other in Key: 'C' is A + 2.
      keys.push_back({std::string(1, name), {static_cast<Key>(static_cast<int>(Key::A) + name - 'A')}});
    };
    for (char name = 'A'; name <= 'Z'; ++name) {
      // Left for the end of the list: in its alphabetical place it would move X, Y, Z and all that
      // follows by one.
      if (name != 'W') letter(name);
    }
    keys.push_back({"Alpha0", {Key::Digit0}});
    for (int digit = 1; digit <= 9; ++digit) {
      // Alpha3 is Digit1 + 2; zero has its own line above, so its place in Key doesn't matter.
      keys.push_back({"Alpha" + std::to_string(digit), {static_cast<Key>(static_cast<int>(Key::Digit1) + digit - 1)}});
    }
    keys.push_back({"Escape", {Key::Escape}});
    using enum ValidKeys::Button;
    for (auto [name, button] : {std::pair{"Trigger", Trigger},
                                {"Grip", Grip},
                                {"Primary", Primary},
                                {"Secondary", Secondary},
                                {"Thumbstick", StickClick}}) {
      // No key but a button, which makes IsVR true and IsAny false.
      keys.push_back({"VR" + std::string(name) + "Left", {Key::None, button, ValidKeys::VRHand::Left}});
      keys.push_back({"VR" + std::string(name) + "Right", {Key::None, button, ValidKeys::VRHand::Right}});
    }
    keys.push_back({"VRMenu", {Key::None, Menu, ValidKeys::VRHand::Either}});
    letter('W');
    return keys;
  }();
  return all;
}

}  // namespace

std::vector<std::string> ValidKeys::Names() {
  std::vector<std::string> names;
  for (const NamedKey& key : All()) names.push_back(key.name);
  return names;
}

ValidKeys ValidKeys::Named(std::string_view name) {
  for (const NamedKey& key : All()) {
    if (Text::EqualIgnoringCase(key.name, name)) return key.key;
  }
  return {};
}
