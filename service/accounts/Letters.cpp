#include "service/accounts/Letters.h"

#include "base/Dates.h"
#include "base/Files.h"
#include "base/Random.h"
#include "service/routing/Backend.h"

namespace {

// What they lead to is over long before.
void ClearOldLetters(const std::filesystem::path& folder) {
  constexpr std::chrono::hours Kept{7 * 24};
  std::error_code ignored;
  const auto now = std::filesystem::file_time_type::clock::now();
  for (const auto& letter : std::filesystem::directory_iterator(folder, ignored)) {
    if (now - letter.last_write_time(ignored) > Kept) std::filesystem::remove(letter.path(), ignored);
  }
}

}  // namespace

void SendLetter(const Backend& backend, const std::string& to, const std::string& subject, const std::string& text) {
  // Their order is that of their names; several may be written within a moment.
  ClearOldLetters(backend.folder / "mail");
  const std::string name = Dates::Format(Dates::Now(), "yyyy-MM-dd HH-mm-ss-fff ") + Secure::HexId() + ".txt";
  if (!Files::Write(backend.folder / "mail" / name, "To: " + to + "\nSubject: " + subject + "\n\n" + text + "\n")) {
    throw Refusal{500, "failed", "The mail could not be written."};
  }
}
