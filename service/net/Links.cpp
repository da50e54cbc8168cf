#include "service/net/Links.h"

namespace {

std::string Swapped(std::string text, std::string_view what, std::string_view with) {
  size_t found = text.find(what);
  if (found == std::string::npos) return text;
  std::string changed;
  changed.reserve(text.size() + 256);
  size_t from = 0;
  for (; found != std::string::npos; found = text.find(what, from)) {
    changed.append(text, from, found - from).append(with);
    from = found + what.size();
  }
  return changed.append(text, from);
}

}  // namespace

std::string Links::Own(const HttpRequest& request) {
  if (!request.site.empty()) return request.site + "/";
  std::string host = request.Header("host");
  // It goes into JSON and into links, so nothing but a name and a port may stand in it.
  // Each link in an answer begins with it: a long one would make that huge.
  constexpr size_t Longest = 255;
  bool plain = !host.empty() && host.size() <= Longest &&
               host.find_first_not_of(
                   "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"
                   "0123456789.-:[]") == std::string::npos;
  return (request.encrypted ? "https://" : "http://") + (plain ? host : "localhost") + "/";
}

std::string Links::Kept(std::string text, const std::string& own) { return Swapped(std::move(text), own, Here); }

std::string Links::Sent(std::string text, const std::string& own) { return Swapped(std::move(text), Here, own); }
