/*
 * Cuts HTTP/1 requests out of a byte stream as a state machine that Take drives. The head gathers
 * in head_ until its blank line; ReadHead then parses it and picks the next state: Ready without a
 * body, Body for a small one, Asking for a large one. While Asking, Take consumes nothing until
 * Admit supplies an upload. At Ready, Next hands the request over and resets the reader for the
 * bytes that Take left.
 */
#include "service/net/HttpReader.h"

#include "base/Text.h"

namespace {
bool IsWord(std::string_view text) {  // what names of methods and headers are made of
  return !text.empty() && std::all_of(text.begin(), text.end(), [](unsigned char c) {
    return std::isalnum(c) || std::strchr("!#$%&'*+-.^_`|~", c);
  });
}
}  // namespace

HttpReader::State HttpReader::Take(std::string_view& bytes) {
  if (state_ == State::Head) {
    // Empty lines before a request are allowed; some clients end a body with one. It may come in two pieces.
    if (head_ == "\r" && bytes.starts_with('\n')) {
      head_.clear();
      bytes.remove_prefix(1);
    }
    while (head_.empty() && bytes.starts_with("\r\n")) bytes.remove_prefix(2);
    // The blank line may straddle two pieces, so the search starts three bytes back. With 26 bytes
    // held that end in \r\n\r and a new \n, look and end are both 23, and 23 + 4 - 26 = 1 byte is
    // taken from the piece.
    size_t before = head_.size(), look = before < 3 ? 0 : before - 3;
    // This can't underflow: a head still unfinished holds at most MaxHead bytes, or it was
    // refused. The 4 leaves room for the blank line after a head of full length.
    head_ += bytes.substr(0, MaxHead + 4 - before);
    size_t end = head_.find("\r\n\r\n", look);
    if (end == std::string::npos) {
      if (head_.size() > MaxHead) return Refuse(431);
      bytes = {};
      return state_;
    }
    // Keeps the \r\n of the last line, which line() in ReadHead relies on finding.
    head_.resize(end + 2);
    bytes.remove_prefix(end + 4 - before);
    state_ = ReadHead();
  }
  if (state_ == State::Body) {
    std::string_view part = bytes.substr(0, length_ - Taken());
    if (!upload_) {
      request_.body += part;
    } else if (!upload_->Write(part)) {
      return Refuse(507);
    }
    bytes.remove_prefix(part.size());
    if (Taken() == length_) state_ = State::Ready;
  }
  return state_;
}

void HttpReader::Admit(std::shared_ptr<Upload> into) {
  if (!into) {
    Refuse(507);
    return;
  }
  upload_ = std::move(into);
  state_ = State::Body;
}

// keepAlive() has to be read before this, since the reset puts it back to true.
HttpRequest HttpReader::Next() {
  HttpRequest request = std::move(request_);
  request.upload = std::move(upload_);
  *this = HttpReader();
  return request;
}

HttpReader::State HttpReader::Refuse(int status) {
  refusal_ = status;
  return state_ = State::Refused;
}

HttpReader::State HttpReader::ReadHead() {
  std::string_view rest = head_;
  auto line = [&] {
    size_t end = rest.find("\r\n");
    std::string_view found = rest.substr(0, end);
    rest.remove_prefix(end + 2);
    return found;
  };
  for (unsigned char c : head_) {
    if ((c < 32 && c != '\r' && c != '\n' && c != '\t') || c == 127) return Refuse(400);
  }

  std::string_view first = line();
  size_t one = first.find(' '), two = first.rfind(' ');
  if (one == std::string_view::npos || two == one) return Refuse(400);
  std::string_view version = first.substr(two + 1);
  if (version != "HTTP/1.1" && version != "HTTP/1.0") return Refuse(version.starts_with("HTTP/") ? 505 : 400);
  request_.method = first.substr(0, one);
  if (!IsWord(request_.method) || !ReadTarget(first.substr(one + 1, two - one - 1))) return Refuse(400);

  size_t count = 0;
  while (!rest.empty()) {
    std::string_view text = line();
    size_t colon = text.find(':');
    // A name with a space fails IsWord, which also turns away folded lines, as they begin with a
    // space or tab.
    if (colon == std::string_view::npos || !IsWord(text.substr(0, colon)) ||
        text.find_first_of("\r\n") != std::string_view::npos) {
      return Refuse(400);
    }
    if (++count > MaxHeaders) return Refuse(431);
    std::string name = Text::Lower(text.substr(0, colon));
    std::string value = Text::Trim(text.substr(colon + 1), " \t");
    auto [place, added] = request_.headers.try_emplace(name, value);
    if (added) continue;
    // A second one of these would let two readers see two different requests.
    if (name == "content-length" || name == "host" || name == "transfer-encoding") return Refuse(400);
    place->second.append(", ").append(value);
  }
  if (request_.headers.contains("transfer-encoding")) return Refuse(411);
  if (version == "HTTP/1.1" && !request_.headers.contains("host")) return Refuse(400);

  if (auto found = request_.headers.find("content-length"); found != request_.headers.end()) {
    const std::string& text = found->second;
    if (text.empty() || text.find_first_not_of("0123456789") != std::string::npos) return Refuse(400);
    // Eighteen digits always fit into 64 bits, so testing the size first keeps std::stoull from
    // throwing.
    if (text.size() > 18 || (length_ = std::stoull(text)) > MaxBody) return Refuse(413);
  }
  std::string connection = Text::Lower(request_.Header("connection"));
  keepAlive_ = version == "HTTP/1.1" ? connection.find("close") == std::string::npos
                                     : connection.find("keep-alive") != std::string::npos;
  expectsContinue_ = length_ > 0 && Text::EqualIgnoringCase(request_.Header("expect"), "100-continue");
  // 65536 bytes go straight to Body, 65537 wait in Asking.
  return length_ > SmallBody ? State::Asking : length_ ? State::Body : State::Ready;
}

bool HttpReader::ReadTarget(std::string_view target) {
  for (std::string_view scheme : {"http://", "https://"}) {
    if (!target.starts_with(scheme)) continue;
    size_t slash = target.find('/', scheme.size());
    target = slash == std::string_view::npos ? "/" : target.substr(slash);
  }
  if (!target.starts_with('/')) return false;
  target = target.substr(0, target.find('#'));
  size_t question = target.find('?');
  // Split at the question mark before decoding, so that %3F stays part of the path.
  if (!Decode(target.substr(0, question), request_.path, false)) return false;
  if (question == std::string_view::npos) return true;
  std::string_view query = target.substr(question + 1);
  while (!query.empty()) {
    std::string_view pair = query.substr(0, query.find('&'));
    query.remove_prefix(std::min(query.size(), pair.size() + 1));
    if (pair.empty()) continue;
    size_t equals = pair.find('=');
    std::string name, value;
    if (!Decode(pair.substr(0, equals), name, true)) return false;
    if (equals != std::string_view::npos && !Decode(pair.substr(equals + 1), value, true)) return false;
    // The first of a repeated name wins: x=1&x=2 keeps 1.
    request_.query.try_emplace(std::move(name), std::move(value));
  }
  return true;
}

// Appends to into, which may hold a partial result after false. The plus is replaced before the
// percent sign is decoded, so %2B stays a plus.
bool HttpReader::Decode(std::string_view text, std::string& into, bool plusIsSpace) {
  into.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char c = text[i];
    if (c == '+' && plusIsSpace) c = ' ';
    if (c == '%') {
      uint8_t value = 0;
      const char* digits = text.data() + i + 1;
      // The length test comes first, so from_chars never reads past the text: for %4, 0 + 2 >= 2
      // ends it. For %4g it stops after one digit, which is refused too.
      if (i + 2 >= text.size() || std::from_chars(digits, digits + 2, value, 16).ptr != digits + 2) return false;
      c = static_cast<char>(value);
      i += 2;
    }
    if (c == 0) return false;
    into += c;
  }
  return true;
}
