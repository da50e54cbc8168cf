/*
 * Builds answers as JSON or HTML and reads single fields out of JSON records. The JSON answers are
 * either written from a record by Whole or passed on as finished text; With splices stored JSON
 * into a record without parsing it. The field readers turn missing values into an empty text, no
 * value or 0, and TextUpTo throws a Refusal, which Refused can turn into an answer.
 */
#include "service/net/Reply.h"

#include "base/Text.h"

HttpResponse Reply::Whole(const Json& answer) { return {.body = WriteJson(answer)}; }

HttpResponse Reply::Data(Json data) {
  return Whole({{"success", true}, {"error", nullptr}, {"data", std::move(data)}});
}

HttpResponse Reply::Text(std::string json) { return {.body = std::move(json)}; }

// Gives the same members as Data, but json goes in unchecked, so it has to be one complete JSON
// value.
HttpResponse Reply::DataText(const std::string& json) {
  return Text(With({{"success", true}, {"error", nullptr}}, "data", json));
}

HttpResponse Reply::Done() { return Whole({{"success", true}}); }

HttpResponse Reply::Refused(const Refusal& refusal) {
  Json answer{{"success", false}, {"error", refusal.error}, {"reason", refusal.reason}};
  answer.update(refusal.more);
  HttpResponse response = Whole(answer);
  response.status = refusal.status;
  if (refusal.status == 429) response.after = 1;
  return response;
}

HttpResponse Reply::SignedOut() {
  HttpResponse response = Whole({{"error", "Invalid or expired token"}});
  response.status = 401;
  return response;
}

// Replaces five characters by their numbers, so < becomes &#60;. Other bytes pass unchanged, which
// keeps UTF-8 whole.
std::string Reply::Escaped(std::string_view text) {
  std::string escaped;
  for (char c : text) {
    if (std::string_view("<>&'\"").find(c) == std::string_view::npos) {
      escaped += c;
    } else {
      escaped += "&#" + std::to_string(static_cast<int>(c)) + ";";
    }
  }
  return escaped;
}

// body and language go into the page as they are: a caller has to put foreign text through Escaped
// first.
HttpResponse Reply::Page(int status, const std::string& body, const std::string& language) {
  constexpr char Look[] =
      "<style>body{font:18px/1.5 Inter,system-ui,sans-serif;background:#202b38;color:#f3f7fb;margin:0;padding:1.5em}"
      "main{max-width:24em;margin:12vh auto;padding:2em;background:#2a3745;border:1px solid #3f5163;border-radius:16px}"
      "b{color:#22d3ee}h1{font-size:1.5em;line-height:1.25;margin:.8em 0 .3em}p{color:#b6c7d6;margin:.4em "
      "0}p.wrong{color:#f8717e}"
      "input,button{font:inherit;width:100%;box-sizing:border-box;padding:.6em "
      ".8em;margin-top:1em;border-radius:10px;border:1px solid #55697d}"
      "input{background:#1b242f;color:inherit}button{background:#22d3ee;color:#06222a;border:0;font-weight:600;cursor:"
      "pointer}"
      "input:focus,button:focus{outline:2px solid #22d3ee;outline-offset:2px}</style>";
  return {.status = status,
          .type = "text/html; charset=utf-8",
          .headers = {{"Cache-Control", "no-store"}, {"Referrer-Policy", "no-referrer"}},
          .body = "<!doctype html><html lang=" + language +
                  "><meta name=viewport content='width=device-width'><title>Quelt</title>" + Look +
                  "<main><b>Quelt</b>" + body + "</main>"};
}

// record must be an object, because its closing brace is removed and added again at the end.
// {"a":1} with member data and stored [2] gives {"a":1,"data":[2]}; an empty record gets no comma.
// member isn't escaped.
std::string With(const Json& record, std::string_view member, std::string_view stored) {
  std::string text = WriteJson(record);
  text.reserve(text.size() + member.size() + stored.size() + 8);  // once: it may be megabytes
  text.pop_back();
  if (!record.empty()) text += ',';
  return text.append("\"").append(member).append("\":").append(stored).append("}");
}

std::string TextUpTo(const Json& record, std::string_view key, size_t longest) {
  std::string text = TextOf(record, key);
  // The size in bytes is compared first, so Length only has to count texts that exceed the limit
  // in bytes.
  if (text.size() <= longest || Text::Length(text) <= longest) return text;
  throw Refusal{400, "too_long", "This text is too long: " + std::string(key) + "."};
}

// An empty text that was sent comes back as an empty text, not as none, so a field can be cleared.
std::optional<std::string> ChangedText(const Json& record, std::string_view key, size_t longest) {
  if (PartOf(record, key).is_null()) return std::nullopt;
  return TextUpTo(record, key, longest);
}

// The whole trimmed text has to be a number: 12a stops early and gives 0, as do an overflow and a
// leading plus, while -5 is read. A real 0 looks the same as a failure.
int64_t ToNumber(std::string_view text) {
  std::string plain = Text::Trim(text);
  int64_t number = 0;
  auto [end, failure] = std::from_chars(plain.data(), plain.data() + plain.size(), number);
  return failure == std::errc() && end == plain.data() + plain.size() ? number : 0;
}

std::string TextOf(const Json& record, std::string_view key) {
  auto found = record.is_object() ? record.find(key) : record.end();
  if (found == record.end() || found->is_null()) return {};
  // Values that aren't strings are written as JSON, so an id sent as 12 reads the same as one sent
  // as "12".
  return found->is_string() ? found->get<std::string>() : WriteJson(*found);
}

int64_t WholeOf(const Json& record, std::string_view key) { return AsWhole(PartOf(record, key)).value_or(0); }
