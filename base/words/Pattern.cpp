/*
 * Runs ICU's regular expressions straight on UTF-8, so that the places in a match are bytes of the
 * text handed in. The constructor compiles once; Each then makes a matcher for each search and
 * hands the matches to a visitor. Find, All and both forms of Replace are built on it, and the
 * visitor's answer says whether to go on.
 */
#include <unicode/regex.h>

#include "base/Log.h"
#include "base/Text.h"

struct Pattern::Compiled {
  std::unique_ptr<icu::RegexPattern> pattern;
};

Pattern::Pattern(std::string_view pattern, Case letters) {
  UErrorCode status = U_ZERO_ERROR;
  UParseError where;
  // Only \n ends a line: files may hold \r\n, and stored texts the rarer ends of lines.
  uint32_t flags = UREGEX_UNIX_LINES | (letters == Ignored ? UREGEX_CASE_INSENSITIVE : 0);
  std::unique_ptr<icu::RegexPattern> made(
      icu::RegexPattern::compile(icu::UnicodeString::fromUTF8(pattern), flags, where, status));
  Expect(U_SUCCESS(status), "Not a regular expression: " + std::string(pattern));
  compiled_ = std::make_shared<Compiled>(Compiled{std::move(made)});
}

std::string Pattern::Escaped(std::string_view text) {
  std::string result;
  for (char byte : text) {
    // Spaces and # count in patterns that allow comments, and - & ~ inside sets. Bytes of longer
    // UTF-8 characters are none of these: "a.é" becomes "a\.é".
    if (std::string_view("\\*+?|{}[]()^$.# \t\n-&~").find(byte) != std::string_view::npos) result += '\\';
    result += byte;
  }
  return result;
}

template <class F>
void Pattern::Each(std::string_view text, size_t from, F visit) const {
  UErrorCode status = U_ZERO_ERROR;
  UText view = UTEXT_INITIALIZER;
  utext_openUTF8(&view, text.data() ? text.data() : "", static_cast<int64_t>(text.size()), &status);
  std::unique_ptr<icu::RegexMatcher> matcher(compiled_->pattern->matcher(status));
  if (U_SUCCESS(status)) {
    matcher->reset(&view);
    // This sets where the search starts and cuts nothing off: look-behinds still see what lies
    // before, and ^ still means the start of the whole text.
    matcher->reset(static_cast<int64_t>(from), status);
    while (U_SUCCESS(status) && matcher->find(status)) {
      Match match;
      for (int32_t group = 0; group <= matcher->groupCount(); ++group) {
        // A group that took no part has -1 as its start. It becomes an empty entry, so that the
        // groups behind it keep their numbers.
        int64_t begin = matcher->start64(group, status), end = matcher->end64(group, status);
        match.groups.emplace_back(
            begin < 0 ? std::string_view() : text.substr(static_cast<size_t>(begin), static_cast<size_t>(end - begin)));
        if (group == 0) {
          match.at = static_cast<size_t>(begin);
          match.end = static_cast<size_t>(end);
        }
      }
      if (!visit(std::move(match))) break;
    }
  }
  // The matcher works on view, so it goes before view is closed.
  matcher.reset();
  utext_close(&view);
}

std::optional<Pattern::Match> Pattern::Find(std::string_view text, size_t fromByte) const {
  std::optional<Match> found;
  if (fromByte > text.size()) return found;
  Each(text, fromByte, [&](Match match) {
    found = std::move(match);
    return false;
  });
  return found;
}

bool Pattern::In(std::string_view text) const { return Find(text).has_value(); }

std::vector<Pattern::Match> Pattern::All(std::string_view text) const {
  std::vector<Match> all;
  Each(text, 0, [&](Match match) {
    all.push_back(std::move(match));
    return true;
  });
  return all;
}

std::string Pattern::Replace(std::string_view text, const std::function<std::string(const Match&)>& with) const {
  std::string result;
  size_t done = 0;
  Each(text, 0, [&](const Match& match) {
    // With \d+ on "ab12c" the match runs from 2 to 4: "ab" and the new text are added, done
    // becomes 4, and "c" follows at the end.
    result.append(text, done, match.at - done).append(with(match));
    done = match.end;
    return true;
  });
  return result.append(text, done);
}

std::string Pattern::Replace(std::string_view text, std::string_view with) const {
  return Replace(text, [with](const Match&) { return std::string(with); });
}
