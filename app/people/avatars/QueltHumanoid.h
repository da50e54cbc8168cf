#pragma once
#include <string_view>

class Animator;
class Node;

// Makes a model that names its bones in the usual way move like a person.
class QueltHumanoid {
 public:
  static bool Build(Node& root);  // false: it is no person
  static Node* HeadTop(const Animator* animator);
  static std::string_view Plain(std::string_view bone);  // without what stands before a colon
};
