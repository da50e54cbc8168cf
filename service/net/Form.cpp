/*
 * Turns the body of a request into fields, files and JSON, by its content type: multipart,
 * URL-encoded, or else JSON. Whatever can't be read is thrown as a Refusal, 400 for broken input
 * and 413 for too much of it. Text is copied, repaired where it came as fields, and has its links
 * rewritten, while the bytes of files stay views into the request, which therefore has to outlive
 * the Form.
 */
#include "service/net/Form.h"

#include "base/Text.h"
#include "service/net/HttpReader.h"
#include "service/net/Links.h"
#include "service/net/Reply.h"

namespace {

const Refusal TooLarge{413, "too_large", "This is more than the service takes at once."};

// Parameters are cut off: "Multipart/Form-Data; boundary=x" gives "multipart/form-data".
std::string KindOf(const HttpRequest& request) {
  const std::string type = request.Header("content-type");
  return Text::Lower(Text::Trim(type.substr(0, type.find(';'))));
}

Refusal Unreadable(const char* what) { return {400, "unreadable", std::string("The request has ") + what + "."}; }

// A tree takes up to thirty times the memory of its text, by the number of its values.
bool HasTooManyValues(std::string_view text) {
  // Each value is counted by a character of its own, so a shorter text can't have too many and
  // needs no scan.
  constexpr size_t Most = 1 << 20;
  if (text.size() < Most) return false;
  size_t values = 0;
  bool inText = false;
  for (size_t i = 0; i < text.size(); ++i) {
    // Commas and brackets within strings don't count, and a backslash skips the next character, so
    // that an escaped quote doesn't end the string. {"a,b":[1,2]} counts 3: the brace, the bracket
    // and the comma between the numbers.
    if (text[i] == '"') inText = !inText;
    if (inText && text[i] == '\\') ++i;
    if (!inText && (text[i] == ',' || text[i] == '[' || text[i] == '{')) ++values;
  }
  return values > Most;
}

Json JsonIn(std::string_view text) {
  if (text.empty()) return Json::object();
  if (HasTooManyValues(text)) throw TooLarge;
  Reading<Json> json = ReadJson(text);
  if (!json) throw Unreadable("unreadable JSON");
  // A null or an empty string counts as nothing sent. Arrays, numbers and other texts pass
  // unchanged, so callers can't rely on an object.
  return json->is_null() || *json == "" ? Json::object() : std::move(*json);
}

std::string Decoded(std::string_view text) {
  std::string plain;
  if (!HttpReader::Decode(text, plain, true)) throw Unreadable("a wrong escape");
  return plain;
}

void ReadEncoded(Form& form, std::string_view body) {
  while (!body.empty()) {
    std::string_view pair = body.substr(0, body.find('&'));
    // Takes the "&" along; the last pair has none, hence the minimum.
    body.remove_prefix(std::min(body.size(), pair.size() + 1));
    // A pair without "=" becomes a field with an empty value: in "a=1&b", equals is 1 for "b", and
    // the value starts at its end. Of equal names, the last one wins.
    size_t equals = std::min(pair.find('='), pair.size());
    form.fields.insert_or_assign(Decoded(pair.substr(0, equals)),
                                 Decoded(pair.substr(std::min(equals + 1, pair.size()))));
  }
}

// The value of a parameter such as filename="a.png" in a header line.
std::optional<std::string> Parameter(std::string_view line, std::string_view name) {
  // Each round starts at a semicolon, so what stands before the first one, such as "form-data", is
  // skipped. Quoted values are read to their closing quote: in name="a;b" the semicolon belongs to
  // the value. The first parameter of that name is the answer.
  for (size_t at = line.find(';'); at < line.size(); at = line.find(';', at)) {
    at = std::min(line.find_first_not_of("; \t", at), line.size());
    size_t equals = line.find('=', at);
    if (equals == std::string_view::npos) break;
    bool wanted = Text::EqualIgnoringCase(line.substr(at, equals - at), name);
    std::string value;
    at = equals + 1;
    if (at < line.size() && line[at] == '"') {
      for (++at; at < line.size() && line[at] != '"'; ++at) {
        if (line[at] == '\\' && at + 1 < line.size()) ++at;
        value += line[at];
      }
    } else {
      size_t end = std::min(line.find(';', at), line.size());
      value = line.substr(at, end - at);
      at = end;
    }
    if (wanted) return value;
  }
  return std::nullopt;
}

// Finds a boundary in a body that may be much larger than the memory spent on it.
size_t Find(std::string_view body, std::string_view boundary, const Upload* upload) {
  constexpr size_t Window = 8 << 20;
  for (size_t at = 0; at < body.size(); at += Window) {
    // Windows overlap by one byte less than the boundary, so one that lies across two windows is
    // found whole in the first. With a boundary of 10 bytes, each window is 8 MiB and 9 bytes.
    const std::string_view window = body.substr(at, Window + boundary.size() - 1);
    const size_t found = window.find(boundary);
    if (upload) upload->Release(window);
    if (found != std::string_view::npos) return at + found;
  }
  return std::string_view::npos;
}

void ReadMultipart(Form& form, std::string_view body, const std::string& boundary, const Upload* upload) {
  if (boundary.empty() || boundary.size() > 200) throw Unreadable("no boundary between its parts");
  // The line break before a later boundary belongs to the boundary, not to the content of the part
  // before it.
  std::string line = "--" + boundary, next = "\r\n" + line;
  if (!body.starts_with(line)) {
    size_t first = body.find(next);
    if (first == std::string_view::npos) throw Unreadable("no parts");
    // Drops whatever precedes the first boundary, and its line break, so that the body begins with
    // "--" here too.
    body.remove_prefix(first + 2);
  }
  body.remove_prefix(line.size());
  // Sums up heads and text fields over all parts, since these are copied. Files are left out: they
  // may be larger than MostText.
  size_t held = 0;
  auto hold = [&held](size_t bytes) {
    if ((held += bytes) > Form::MostText) throw TooLarge;
  };
  while (!body.starts_with("--")) {
    // The boundary may share the line break that ends the head, so end can be head + 2. With head
    // 50 and end 52, the content starts at min(54, 52) and is empty.
    size_t head = body.find("\r\n\r\n"), end = Find(body, next, upload);
    if (head == std::string_view::npos || end == std::string_view::npos || end < head + 2) {
      throw Unreadable("a part that is cut");
    }
    // Without this, a flood of tiny parts would stay below the limit while their entries fill the
    // memory.
    constexpr size_t Part = 100;  // what each takes at least
    hold(Part + head);
    std::string name, type = "application/octet-stream";
    std::optional<std::string> file;
    for (const std::string& each : Text::Split(body.substr(0, head), "\r\n")) {
      size_t colon = std::min(each.find(':'), each.size());
      std::string_view value = std::string_view(each).substr(std::min(colon + 1, each.size()));
      if (Text::EqualIgnoringCase(each.substr(0, colon), "Content-Disposition")) {
        name = Parameter(value, "name").value_or("");
        file = Parameter(value, "filename");
      } else if (Text::EqualIgnoringCase(each.substr(0, colon), "Content-Type")) {
        type = Text::Trim(value);
      }
    }
    size_t start = std::min(head + 4, end);
    std::string_view content = body.substr(start, end - start);
    // The parameter alone makes it a file, even with an empty name.
    if (file) {
      form.files.push_back({name, Text::Repaired(*file), type, content});
    } else {
      hold(content.size());
      form.fields.insert_or_assign(name, std::string(content));
    }
    // What follows is either "--", which ends the loop, or the line break before the next head.
    body.remove_prefix(end + next.size());
  }
}

}  // namespace

bool Form::MayHoldFiles(const HttpRequest& head) { return KindOf(head) == "multipart/form-data"; }

const Form::File* Form::FileIn(std::string_view field) const {
  for (const File& file : files) {
    if (file.field == field) return &file;
  }
  return nullptr;
}

std::string Form::Field(std::string_view name) const {
  auto found = fields.find(name);
  return found == fields.end() ? std::string() : found->second;
}

Form ReadForm(const HttpRequest& request, const std::string& own) {
  Form form;
  form.json = Json::object();
  const std::string_view body = request.Content();
  if (body.empty()) return form;
  const std::string kind = KindOf(request);
  if (Form::MayHoldFiles(request)) {
    ReadMultipart(form, body, Parameter(request.Header("content-type"), "boundary").value_or(""), request.upload.get());
  } else if (body.size() > Form::MostText) {
    throw TooLarge;
  } else if (kind == "application/x-www-form-urlencoded") {
    ReadEncoded(form, body);
  } else {
    // Any other content type lands here, and a missing one too.
    form.json = JsonIn(Links::Kept(std::string(body), own));
    return form;
  }
  // Before the field "json" is parsed, so that links within it are rewritten as well.
  for (auto& [name, value] : form.fields) value = Links::Kept(Text::Repaired(std::move(value)), own);
  if (auto json = form.fields.find("json"); json != form.fields.end()) form.json = JsonIn(json->second);
  return form;
}
