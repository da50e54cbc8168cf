#include "service/accounts/Letters.h"

#include "base/Dates.h"
#include "base/Files.h"
#include "base/Random.h"
#include "service/routing/Backend.h"

void SendLetter(const Backend& backend, const std::string& to, const std::string& subject, const std::string& text) {
  // Their order is that of their names; several may be written within a moment.
  const std::string name = Dates::Format(Dates::Now(), "yyyy-MM-dd HH-mm-ss-fff ") + Secure::HexId() + ".txt";
  if (!Files::Write(backend.folder / "mail" / name, "To: " + to + "\nSubject: " + subject + "\n\n" + text + "\n")) {
    throw Refusal{500, "failed", "The mail could not be written."};
  }
}
