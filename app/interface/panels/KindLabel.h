#pragma once
#include <string_view>

class Box;
class Node;

namespace Quelt::Creator {

// Says what kind of thing something is, such as "PDF". It has no colour of its own: red, yellow and green tell states.
struct KindLabel {
  static void InRow(Node& row, std::string_view key);
  static Box& OnPicture(Node& picture, std::string_view key);  // in its upper left corner
};

}  // namespace Quelt::Creator
