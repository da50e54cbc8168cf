#include "app/activity/animations/AnimationFiles.h"

#include "base/Text.h"
#include "base/data/Files.h"

namespace Quelt::Creator {

namespace {
constexpr std::string_view Ending = ".json";
constexpr size_t Largest = 4 << 20;
std::string PathOf(const std::string& name) { return Files::Data() + "/Animations/" + name + std::string(Ending); }
}  // namespace

std::string AnimationFiles::FileName(std::string_view animation) {
  std::string name;
  for (const char letter : animation)
    name += static_cast<unsigned char>(letter) < 32 || std::string_view("/\\:*?\"<>|").find(letter) != std::string::npos
                ? '_'
                : letter;
  return Text::Trim(name, ". ").empty() ? "" : Text::Cut(name, 80);
}

std::vector<std::string> AnimationFiles::List() {
  std::vector<std::string> names;
  for (const std::string& file : Files::List(Files::Data() + "/Animations")) {
    if (file.ends_with(Ending)) names.push_back(file.substr(0, file.size() - Ending.size()));
  }
  return names;
}

std::optional<CustomAnimation> AnimationFiles::Read(const std::string& name) {
  const std::optional<std::string> text = Files::Read(PathOf(name), Largest);
  Reading<CustomAnimation> read = Record::Read<CustomAnimation>(text.value_or(""));
  return read && !read->animationName.empty() ? std::optional(std::move(*read)) : std::nullopt;
}

bool AnimationFiles::Keep(CustomAnimation animation) {
  constexpr size_t Longest = 70;  // leaves room for a number
  const std::string wanted = Text::Cut(animation.animationName, Longest);
  for (int number = 2;; ++number) {
    const std::string name = FileName(animation.animationName);
    if (name.empty()) return false;
    const std::optional<CustomAnimation> there = Read(name);
    if (!there || there->randomNumber == animation.randomNumber)
      return Files::Write(PathOf(name), Record::Write(animation, Record::Documents, true));
    animation.animationName = wanted + " (" + std::to_string(number) + ")";
  }
}

void AnimationFiles::Delete(const std::string& name) { Files::Remove(PathOf(name)); }

}  // namespace Quelt::Creator
