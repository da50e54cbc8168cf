#pragma once
#include "content/spaces/FurnishedSpace.h"

class QueltLoungeContent;

// Puts the hall together: building and furniture as its plan has them, and everything in it that moves, sounds or can
// be played with.
class LoungeHall {
 public:
  static QueltLoungeContent& Build(Node& hall, const FurnishedSpace& plan, Vector3 place);

 private:
  LoungeHall(Node& hall, const FurnishedSpace& plan) : hall_(hall), plan_(plan) {}
  Node& At(const std::string& place, std::string name, size_t number = 0, float turned = 0) const;
  void AddTelevision() const;
  void AddBoard() const;
  void AddFire() const;
  void AddClock() const;
  void AddExhibits() const;
  void AddPiece(Node& piece) const;
  Node& hall_;
  const FurnishedSpace& plan_;
};
