/*
 * Deals with the nodes whose names start with Prefix and mark the views of a place. Find collects
 * them from a scene in the order of their names, and Label turns such a name into words for
 * people. ArrivalOf works without a scene: it reads the description out of a binary glTF file and
 * gives the position and direction in which a visitor arrives.
 */
#include "app/making/library/preview/QueltEnvironmentViews.h"

#include <algorithm>
#include <cstring>
#include <fstream>

#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/data/Json.h"

namespace {

bool Upper(char letter) { return letter >= 'A' && letter <= 'Z'; }
bool Lower(char letter) { return letter >= 'a' && letter <= 'z'; }

std::string SpelledOut(std::string_view name) {
  std::string words;
  for (size_t i = 0; i < name.size(); ++i) {
    const char letter = name[i];
    // A capital after a small letter starts a new word and becomes small if a small letter
    // follows: OldTownHall gives Old town hall, but RoomTV gives Room TV.
    const bool apart = i > 0 && Upper(letter) && Lower(name[i - 1]), after = i > 0 && name[i - 1] == '_';
    if (apart) words += ' ';
    const bool begins = Upper(letter) && i + 1 < name.size() && Lower(name[i + 1]);
    words += letter == '_' ? ' ' : (apart || after) && begins ? static_cast<char>(letter - 'A' + 'a') : letter;
  }
  return words;
}

// The text that describes a binary glTF file; what it holds stays on the disk.
std::string Description(const std::string& path) {
  constexpr uint32_t Magic = 0x46546C67, Most = 64 << 20;
  std::ifstream file(path, std::ios::binary);
  // The three words of the file's header, then the length and the type of its first chunk, which
  // holds the JSON. So head[3] is the length of the text.
  uint32_t head[5] = {};
  // A length over 64 MiB is refused before memory is taken for it.
  if (!file.read(reinterpret_cast<char*>(head), sizeof head) || head[0] != Magic || head[3] > Most) return {};
  std::string text(head[3], ' ');
  return file.read(text.data(), static_cast<std::streamsize>(text.size())) ? text : std::string();
}

template <size_t Count>
std::array<float, Count> Figures(const Json& list, std::array<float, Count> usual) {
  if (!list.is_array() || list.size() != Count) return usual;
  // An entry that is no number keeps its usual value, while a list of the wrong length is ignored
  // as a whole.
  for (size_t i = 0; i < Count; ++i) usual[i] = static_cast<float>(AsNumber(list[i]).value_or(usual[i]));
  return usual;
}

}  // namespace

std::vector<Node*> QueltEnvironmentViews::Find(const Node* root) {
  std::vector<Node*> found;
  auto look = [&](auto& again, Node& node) -> void {
    if (node.name.starts_with(Prefix)) found.push_back(&node);
    for (Node* child : node.children()) again(again, *child);
  };
  if (root) look(look, const_cast<Node&>(*root));
  // Names are compared as text, so 10 comes before 2. Equal names stay in the order of the tree.
  std::ranges::stable_sort(found, {}, &Node::name);
  return found;
}

std::string QueltEnvironmentViews::Label(std::string_view name) {
  if (name.starts_with(Prefix)) name.remove_prefix(Prefix.size());
  // A number before the name only says in which order they come.
  if (size_t first = name.find('_'); first != 0 && first != name.npos && Numbers::ParseInt(name.substr(0, first)))
    name.remove_prefix(first + 1);
  // After the prefix, 2_MarketSquare_3 has lost its 2_ above; here the 3 is set aside and the key
  // becomes tour.name.marketsquare. Without a text for that key, the label is Market square 3.
  std::string number;
  if (size_t last = name.rfind('_'); last != 0 && last != name.npos) {
    if (auto which = Numbers::ParseInt(name.substr(last + 1))) {
      number = " " + std::to_string(*which);
      name = name.substr(0, last);
    }
  }
  const std::string key = "tour.name." + Text::Lower(name);
  return (Quelt::UI::QueltLoc::Exists(key) ? Quelt::UI::QueltLoc::Get(key) : SpelledOut(name)) + number;
}

std::optional<QueltEnvironmentViews::Arrival> QueltEnvironmentViews::ArrivalOf(const std::string& path) {
  const std::string text = path.empty() ? "" : Description(path);
  if (text.empty()) return {};
  const Reading<Json> file = ReadJson(text);
  if (!file) {
    Log::Warning("[QueltEnvironmentViews] " + path + ": " + file.why);
    return {};
  }
  const Json* best = nullptr;
  std::string bestName;
  for (const Json& node : PartOf(*file, "nodes")) {
    const std::string name = TextOf(node, "name");
    if (!name.starts_with(Prefix)) continue;
    const bool entrance = name.ends_with("_Entrance");
    // The first entrance wins and ends the loop. Without one, the lowest name does, by the same
    // order as in Find.
    if (!best || entrance || name < bestName) {
      best = &node;
      bestName = name;
    }
    if (entrance) break;
  }
  if (!best) return {};
  // The file's axes are right-handed.
  const auto at = Figures<3>(PartOf(*best, "translation"), {0, 0, 0});
  const auto turn = Figures<4>(PartOf(*best, "rotation"), {0, 0, 0, 1});
  // Mirrors the x axis: the position's x changes its sign, and in the quaternion y and z do, while
  // x and w stay.
  return Arrival{{-at[0], at[1], at[2]}, Quaternion{turn[0], -turn[1], -turn[2], turn[3]} * Forward};
}
