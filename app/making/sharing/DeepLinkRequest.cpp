/*
 * Reads and writes the links that open a scene or a space. `Parse` first unwraps a link from a web
 * address, then splits the path and checks action, mode and id in this order, so the person reads
 * about the first thing that is wrong. `In` finds a link in a message by the same unwrapping, and
 * `Build` writes the form that `Parse` reads.
 */
#include "app/making/sharing/DeepLinkRequest.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "rooms/web/UrlPart.h"

using Quelt::UI::QueltLoc;

namespace {

Reading<DeepLinkRequest> Problem(std::string_view key, const std::string& about = {}) {
  return Reading<DeepLinkRequest>::Failed(QueltLoc::Get(key, {about}));
}

// A malformed escape stays as it is written.
std::string Unescaped(std::string_view part) {
  std::string text;
  for (size_t i = 0; i < part.size(); ++i) {
    int code = 0;
    const bool escape = part[i] == '%' && i + 2 < part.size() && isxdigit(part[i + 1]) && isxdigit(part[i + 2]);
    if (escape) {
      code = std::stoi(std::string(part.substr(i + 1, 2)), nullptr, 16);
      i += 2;
    }
    text += escape ? static_cast<char>(code) : part[i];
  }
  return Text::Repaired(std::move(text));
}

std::optional<DeepLinkRequest::Mode> ModeOf(const std::string& word) {
  for (int mode = 0; mode < 3; ++mode) {
    // Takes the name in any case or its number: "trainingmode" and "1" are both `TrainingMode`.
    if (Text::EqualIgnoringCase(word, DeepLinkRequest::ModeNames[mode]) || word == std::to_string(mode))
      return static_cast<DeepLinkRequest::Mode>(mode);
  }
  return {};
}

}  // namespace

bool DeepLinkRequest::IsOurs(std::string_view text) {
  return Text::EqualIgnoringCase(text.substr(0, Scheme.size()), Scheme);
}

std::string DeepLinkRequest::Unwrap(std::string_view text) {
  std::string link = Text::Trim(Text::Trim(text), "\"");
  const size_t query = link.find('?');
  if (!Text::EqualIgnoringCase(link.substr(0, 4), "http") || query == std::string::npos) return link;
  // Without a "#" the count becomes huge and `substr` stops at the end of the link.
  for (const std::string& part : Text::Split(link.substr(query + 1, link.find('#') - query - 1), "&")) {
    const std::string value = part.substr(part.find('=') + 1);
    // Each plus becomes a space before the escapes are read, so a real plus, written as %2B,
    // survives.
    if (std::string inner = Unescaped(Text::Replace(value, "+", " ")); IsOurs(inner)) return inner;
  }
  return link;
}

std::string DeepLinkRequest::In(std::string_view message) {
  constexpr std::string_view Around = " \t\r\n<>\"()", After = ".,;:!?'";
  for (size_t from = 0; (from = message.find_first_not_of(Around, from)) != message.npos;) {
    std::string_view word = message.substr(from, message.find_first_of(Around, from) - from);
    from += word.size();
    // If the word is nothing but punctuation, `npos + 1` is 0 and it becomes empty.
    word = word.substr(0, word.find_last_not_of(After) + 1);
    if (std::string link = Unwrap(word); IsOurs(link)) return link;
  }
  return "";
}

Reading<DeepLinkRequest> DeepLinkRequest::Parse(std::string_view text) {
  if (text.empty()) return Problem("link.error.empty");
  const std::string link = Unwrap(text);
  if (!IsOurs(link)) return Problem("link.error.notQuelt");
  std::vector<std::string> parts;
  for (const std::string& part : Text::Split(link.substr(0, link.find_first_of("?#")).substr(Scheme.size()), "/")) {
    if (!part.empty()) parts.push_back(Text::Trim(Unescaped(part)));
  }
  if (parts.empty()) return Problem("link.error.noAction");
  DeepLinkRequest request;
  request.rawUrl = text;
  request.action = Text::Lower(parts[0]);
  if (request.action != OpenSceneAction) return Problem("link.error.action", parts[0]);
  if (parts.size() < 3) return Problem("link.error.incomplete");
  const std::optional<Mode> mode = ModeOf(parts[1]);
  if (!mode) return Problem("link.error.type", parts[1]);
  request.mode = *mode;
  request.id = parts[2];
  if (request.id.empty()) return Problem("link.error.noId");
  // Scenes need a number from 1 on; a space is found by its name, so any text will do.
  if (*mode != QueltSpace && Numbers::ParseInt(request.id).value_or(0) < 1) return Problem("link.error.badId");
  return request;
}

std::string DeepLinkRequest::Build(Mode mode, std::string_view id) {
  return std::string(Scheme) + std::string(OpenSceneAction) + "/" + std::string(ModeNames[mode]) + "/" + UrlPart(id);
}

bool DeepLinkRequest::Matches(const DeepLinkRequest& other) const {
  // Room, solo and the other fields don't count: it is about the same target, not the same
  // invitation.
  return mode == other.mode && Text::EqualIgnoringCase(id, other.id);
}
