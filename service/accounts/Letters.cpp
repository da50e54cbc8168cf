#include "service/accounts/Letters.h"

#include <algorithm>
#include <cstring>

#include "base/Command.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Base64.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "service/routing/Backend.h"

namespace {

// Deletes letters whose links ended long ago.
void ClearOldLetters(const std::filesystem::path& folder) {
  constexpr std::chrono::hours Kept{7 * 24};
  std::error_code ignored;
  const auto now = std::filesystem::file_time_type::clock::now();
  for (const auto& letter : std::filesystem::directory_iterator(folder, ignored)) {
    if (now - letter.last_write_time(ignored) > Kept) std::filesystem::remove(letter.path(), ignored);
  }
}

std::string InBase64(std::string_view text) {
  return Base64::Encode({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

// Plain ASCII, in which nothing begins another header. Each part has whole characters.
std::string Header(const std::string& name, std::string_view text) {
  std::string header = name + ":";
  while (!text.empty()) {
    size_t size = std::min<size_t>(text.size(), 45);
    for (int i = 0; i < 3 && size < text.size() && (text[size] & 0xC0) == 0x80; ++i) --size;
    header += " =?utf-8?B?" + InBase64(text.substr(0, size)) + "?=\n";
    text.remove_prefix(size);
  }
  return header;
}

// Wraps a text: people write longer lines than mail programs take.
std::string Body(const std::string& text) {
  const std::string all = InBase64(text);
  std::string lines;
  for (size_t at = 0; at < all.size(); at += 76) lines += all.substr(at, 76) + "\n";
  return lines;
}

// A list of addresses would send somebody's key to others as well.
bool IsOneAddress(const std::string& to) {
  return !to.starts_with('-') && std::ranges::all_of(to, [](unsigned char c) {
    return c > ' ' && c != 127 && !std::strchr(",;:<>()[]\"\\", c);
  });
}

// The letter stays in its folder until the mail program has taken it.
void HandOver(const Backend& backend, const std::string& letter, const std::string& to, const std::string& subject,
              const std::string& text) {
  const std::string mail = letter + ".eml", said = letter + ".said";
  std::vector<std::string> words{"sh", "-c", "mail=$0; said=$1; shift; exec \"$@\" <\"$mail\" >\"$said\" 2>&1", mail,
                                 said};
  for (std::string& word : Text::Split(backend.sendmail, " ")) {
    if (!word.empty()) words.push_back(std::move(word));
  }
  words.insert(words.end(), {"--", to});
  const bool isSent = IsOneAddress(to) &&
                      Files::Write(mail, "To: " + to + "\n" + Header("Subject", subject) +
                                             "MIME-Version: 1.0\nContent-Type: text/plain; charset=utf-8\n"
                                             "Content-Transfer-Encoding: base64\n\n" +
                                             Body(text)) &&
                      !RunCommand(words, 20).empty();
  Files::Remove(mail);
  const std::string why = Text::Trim(Files::Read(said).value_or("").substr(0, 500));
  Files::Remove(said);
  if (!isSent) {
    Log::Error("[Letters] The mail program didn't take " + letter + (why.empty() ? "" : ": " + why));
    throw Refusal{500, "failed", "The mail could not be sent."};
  }
  Files::Remove(letter);
}

}  // namespace

void SendLetter(const Backend& backend, const std::string& to, const std::string& subject, const std::string& text) {
  // Their order is that of their names; several may be written within a moment.
  ClearOldLetters(backend.folder / "mail");
  const std::string name = Dates::Format(Dates::Now(), "yyyy-MM-dd HH-mm-ss-fff ") + Secure::HexId() + ".txt";
  if (!Files::Write(backend.folder / "mail" / name, "To: " + to + "\nSubject: " + subject + "\n\n" + text + "\n")) {
    throw Refusal{500, "failed", "The mail could not be written."};
  }
  if (!backend.sendmail.empty()) HandOver(backend, backend.folder / "mail" / name, to, subject, text);
}
