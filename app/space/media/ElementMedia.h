#pragma once
#include "app/space/elements/QueltElementProps.h"
#include "app/space/media/ElementParts.h"
#include "base/Event.h"

class RuntimeMadeObject;

// What plays in an element: its film, or its sounds. Starts, stops and moves on this device; the element itself tells
// the room. Whoever hears late of something that plays catches up with the others by the room's clock.
class ElementMedia : public Component {
 public:
  static constexpr std::string_view PlaybackPlay = "play", PlaybackPause = "pause", PlaybackStop = "stop";
  static constexpr double Late = 1, TooLate = 6 * 60 * 60;  // seconds from when a call was sent to now

  QueltElementProps Props;
  Event<std::string_view> PlaybackChanged;

  float LocalGain() const { return localGain_; }
  void SetLocalGain(float gain);  // of this device alone

  using Component::Run;
  void Run(bool playing);
  void RunHere(bool playing);  // without a word to those who listen
  void StopHere();
  // For those whom its properties name, or for the whole room. They hear of a stop, not of a pause.
  void StopFor(RuntimeMadeObject& element);
  void StopForRoom(RuntimeMadeObject& element);
  bool WasStopped(double sent) const;  // by a pause that was sent then
  void Seek(double seconds);

  // What was heard from the room, with the time at which it was sent there.
  void Anchor(double seconds, double sent);
  void CatchUp(double sent);  // after Run

  struct Length {
    double seconds;
    bool loops;
  };
  std::optional<Length> Ready() const;  // none until it can be played and moved
  bool Running() const;
  double Position() const;
  std::optional<double> TryPlace() const;  // none until it is ready
  bool BeginsAnew() const;  // played now, it starts at its beginning, though the room heard of another place

 protected:
  const ElementParts& Content() const;
  void WearMedia();

 private:
  void WearSound();
  void TryCatchUp();
  void CancelPriming();

  struct Place {
    double seconds = 0, sent = -1;  // in the media; by the room's clock, below 0 while there is none
  };
  mutable Live<ElementParts> parts_;
  float localGain_ = 1;
  Live<Place> anchor_, catchUp_;  // the last place that was heard of; where it was when it began to play
  Live<double> hold_{-1.0};       // a place to go to once it is ready
  Live<bool> opened_;             // for that
};
