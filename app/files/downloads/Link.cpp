#include "app/files/downloads/Link.h"

#include "base/Text.h"

std::string Link::Normal(std::string_view link) {
  std::string trimmed = Text::Trim(link);
  if (trimmed.starts_with("/")) trimmed = "file://" + trimmed;
  size_t colon = trimmed.find("://");
  if (colon == trimmed.npos || colon == 0) return "";
  std::string normal = Text::Lower(std::string_view(trimmed).substr(0, colon)) + "://";
  for (char c : normal.substr(0, colon)) {
    if (!std::isalnum(static_cast<unsigned char>(c)) && c != '+' && c != '-' && c != '.') return "";
  }
  std::string_view rest = std::string_view(trimmed).substr(colon + 3);
  size_t host = std::min(rest.find_first_of("/?#"), rest.size());
  if (host == 0 && normal != "file://") return "";
  if (rest.substr(0, host).find_first_of(" <>\"\\^`{|}") != rest.npos) return "";
  normal += Text::Lower(rest.substr(0, host));
  rest.remove_prefix(host);
  if (rest.empty() || rest[0] != '/') normal += '/';
  for (size_t i = 0; i < rest.size(); ++i) {
    auto c = static_cast<unsigned char>(rest[i]);
    bool escape = c <= ' ' || c >= 127 || std::string_view("<>\"\\^`{|}").find(rest[i]) != std::string_view::npos ||
                  (c == '%' && !(i + 2 < rest.size() && std::isxdigit(static_cast<unsigned char>(rest[i + 1])) &&
                                 std::isxdigit(static_cast<unsigned char>(rest[i + 2]))));
    if (escape)
      normal += '%' + Text::Upper(Text::Hex(rest.substr(i, 1)));
    else
      normal += rest[i];
  }
  return normal;
}

std::string Link::LastPart(std::string_view link) {
  link = link.substr(0, link.find_first_of("?#"));
  size_t slash = link.find_last_of("/\\");
  return std::string(slash == link.npos ? link : link.substr(slash + 1));
}

std::string Link::Extension(std::string_view link) {
  std::string name = LastPart(link);
  size_t dot = name.rfind('.');
  return dot == name.npos || dot + 1 == name.size() ? "" : Text::Lower(std::string_view(name).substr(dot));
}
