#include "app/making/sharing/LinkScheme.h"

#include <cstdlib>

#include "base/Text.h"
#include "base/data/Files.h"

namespace {

// The folder in which the desktop keeps this person's files; empty if there is none.
std::string Folder(const char* variable, const char* usual) {
  const char *chosen = std::getenv(variable), *home = std::getenv("HOME");
  if (chosen && *chosen == '/') return chosen;
  return home && *home ? std::string(home) + usual : "";
}

// As a command line in a desktop entry has it.
std::string Quoted(const std::string& program) {
  std::string quoted = "\"";
  for (char c : program) {
    if (std::string_view("\"`$\\").find(c) != std::string_view::npos) quoted += "\\\\";
    quoted += c;
    if (c == '%') quoted += c;
  }
  return quoted + "\"";
}

// Files of the desktop are written only when they change: it looks at them anew each time.
void KeepFile(const std::string& path, const std::string& content) {
  if (!Files::Exists(path) || Files::Read(path) != content) Files::Write(path, content);
}

}  // namespace

std::string LinkScheme::WithUs(std::string_view list) {
  constexpr std::string_view Defaults = "[Default Applications]";
  const std::string line = std::string(Kind) + "=" + File;
  std::vector<std::string> lines = Text::Lines(list);
  while (!lines.empty() && lines.back().empty()) lines.pop_back();
  for (const std::string& one : lines) {
    if (one.starts_with(std::string(Kind) + "=")) return std::string(list);
  }
  auto section = std::ranges::find(lines, Defaults);
  if (section == lines.end()) section = lines.insert(lines.end(), std::string(Defaults));
  lines.insert(section + 1, line);
  return Text::Join(lines, "\n") + "\n";
}

void LinkScheme::Register(const std::string& program) {
  const std::string programs = Folder("XDG_DATA_HOME", "/.local/share"),
                    choices = Folder("XDG_CONFIG_HOME", "/.config");
  if (program.empty() || programs.empty() || choices.empty()) return;
  KeepFile(programs + "/applications/" + File,
           "[Desktop Entry]\nType=Application\nName=Quelt\nExec=" + Quoted(program) +
               " %u\nNoDisplay=true\nStartupNotify=true\nMimeType=" + Kind + ";\n");
  const std::string list = choices + "/mimeapps.list";
  KeepFile(list, WithUs(Files::Exists(list) ? Files::Read(list).value_or("") : ""));
}
