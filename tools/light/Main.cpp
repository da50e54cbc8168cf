#include <cstdio>

#include "base/data/Files.h"
#include "content/spaces/FurnishedSpace.h"
#include "content/spaces/MeasuredLight.h"

namespace {

// One measured point a line: a plan is read by people, too.
std::string Written(const Json& harmonics) {
  std::string text = "{";
  for (const auto& [name, value] : harmonics.items()) {
    text += (text.size() > 1 ? ",\n      \"" : "\n      \"") + name + "\": ";
    if (name != "inside") {
      text += value.dump();
      continue;
    }
    for (size_t i = 0; i < value.size(); ++i) text += (i ? ",\n        " : "[\n        ") + value[i].dump();
    text += "]";
  }
  return text + "\n    }";
}

}  // namespace

// quelt-light FILE: measures the soft light of the space whose plan this is, and writes it there.
// quelt-light --prepare FOLDER NAME...: works out how these spaces are lit, for programs that show them.
int main(int count, char** values) {
  if (count > 3 && std::string_view(values[1]) == "--prepare") {
    for (int i = 3; i < count; ++i) {
      FurnishedSpace space;
      const std::string wrong = FurnishedSpace::Read(values[i], space, {values[2]});
      if (wrong.empty()) continue;
      std::fprintf(stderr, "%s\n", wrong.c_str());
      return 1;
    }
    return 0;
  }
  const std::string file = count == 2 ? values[1] : "";
  std::string text = Files::Read(file).value_or("");
  const Reading<Json> plan = ReadJson(text);
  const size_t from = text.find('{', text.find("\"harmonics\""));
  if (!plan || from == std::string::npos) {
    std::fprintf(stderr, "%s is no plan of a space with \"harmonics\" to measure\n", file.c_str());
    return 1;
  }
  size_t to = from;
  int open = 0;
  do {
    open += text[to] == '{' ? 1 : text[to] == '}' ? -1 : 0;
  } while (++to < text.size() && open > 0);
  text.replace(from, to - from, Written(MeasuredLight(*plan).Harmonics()));
  return Files::Write(file, text) ? 0 : 1;
}
