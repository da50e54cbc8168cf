/*
 * Builds the JSON and HTML replies, and reads plain values out of texts and records. The JSON
 * replies all go through Whole, and those that refuse set their status afterwards. The readers
 * give 0 or an empty text where nothing usable is found, so callers can't tell that from a real 0
 * or an empty value.
 */
#include "service/routing/Reply.h"

#include "base/Text.h"

HttpResponse Reply::Whole(const Json& answer) { return {.body = WriteJson(answer)}; }

HttpResponse Reply::Data(Json data) {
  return Whole({{"success", true}, {"error", nullptr}, {"data", std::move(data)}});
}

HttpResponse Reply::Done() { return Whole({{"success", true}}); }

HttpResponse Reply::Refused(const Refusal& refusal) {
  Json answer{{"success", false}, {"error", refusal.error}, {"reason", refusal.reason}};
  // Comes last, so fields such as "retryAfter" stand beside the others, and one named "reason"
  // would replace the reason.
  answer.update(refusal.more);
  HttpResponse response = Whole(answer);
  response.status = refusal.status;
  return response;
}

HttpResponse Reply::SignedOut() {
  HttpResponse response = Whole({{"error", "Invalid or expired token"}});
  response.status = 401;
  return response;
}

HttpResponse Reply::Page(int status, const std::string& body) {
  // `body` goes in as HTML just as it is: texts from outside have to be escaped before.
  return {.status = status,
          .type = "text/html; charset=utf-8",
          .headers = {{"Cache-Control", "no-store"}, {"Referrer-Policy", "no-referrer"}},
          .body = "<!doctype html><html lang=en><meta name=viewport content='width=device-width'><title>Quelt</title>"
                  "<style>body{font:18px sans-serif;max-width:24em;margin:4em auto;padding:1em;color:#29333f}"
                  "input,button{font:inherit;padding:.5em;margin:.5em 0;width:100%;box-sizing:border-box}</style>" + body};
}

int64_t ToNumber(std::string_view text) {
  std::string plain = Text::Trim(text);
  int64_t number = 0;
  auto [end, failure] = std::from_chars(plain.data(), plain.data() + plain.size(), number);
  // The whole text has to be a number: " 12 " gives 12, while "12a" and what doesn't fit into 64
  // bits give 0.
  return failure == std::errc() && end == plain.data() + plain.size() ? number : 0;
}

std::string TextOf(const Json& record, std::string_view key) {
  auto found = record.is_object() ? record.find(key) : record.end();
  if (found == record.end() || found->is_null()) return {};
  // Other values come as JSON: the number 7 gives "7".
  return found->is_string() ? found->get<std::string>() : WriteJson(*found);
}

int64_t WholeOf(const Json& record, std::string_view key) { return AsWhole(PartOf(record, key)).value_or(0); }
