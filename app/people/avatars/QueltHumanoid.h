#pragma once
#include <span>
#include <string>
#include <vector>

class Animator;
struct NamedBone;
class Node;

// Makes a model that names its bones in the usual way move like a person.
class QueltHumanoid {
 public:
  static bool Build(Node& root);                // false: it is no person
  static Node* Head(const Animator* animator);  // its bone; null if it is no person
  static Node* HeadTop(const Animator* animator);
  static std::vector<NamedBone> Bones(std::span<const std::string> joints);  // those that it knows by their names
};
