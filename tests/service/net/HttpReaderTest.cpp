/*
 * Feeds two requests to an HttpReader in pieces of every length, from one byte to the whole text,
 * and expects the same paths and body each time.
 */
#include <gtest/gtest.h>

#include "service/net/HttpReader.h"

TEST(HttpReader, ReadsTheSameHoweverTheBytesArrive) {
  const std::string all =
      "\r\n\r\nPOST /a HTTP/1.1\r\nHost: x\r\nContent-Length: 3\r\n\r\nabc\r\nGET /b HTTP/1.1\r\nHost: x\r\n\r\n";
  for (size_t piece = 1; piece <= all.size(); ++piece) {
    std::string seen;
    HttpReader reader;
    for (size_t at = 0; at < all.size(); at += piece) {
      std::string_view bytes = std::string_view(all).substr(at, piece);
      // Take moves bytes past what it has read. One piece can hold the end of a request and the
      // beginning of the next.
      while (!bytes.empty() && reader.state() != HttpReader::State::Refused) {
        if (reader.Take(bytes) != HttpReader::State::Ready) continue;
        HttpRequest request = reader.Next();
        seen += request.path + request.body;
      }
    }
    ASSERT_EQ(seen, "/aabc/b") << "in pieces of " << piece;
  }
}
