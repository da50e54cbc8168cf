#pragma once
#include "app/space/elements/QueltElementProps.h"
#include "app/space/media/ElementParts.h"
#include "app/space/media/InStep.h"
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
  // As before anybody played it. What surrounds people plays by itself, unless somebody has halted it.
  void PutBackForRoom(RuntimeMadeObject& element);
  void PutBackHere();
  bool Halted() const { return *halted_; }
  void Seek(double seconds);

  // Takes the position that the room told, with the time at which it was sent.
  void Anchor(double seconds, double sent);
  void CatchUp(double sent);  // after Run
  // For somebody who was away: brings this device to where the others are, and changes only what differs.
  bool WasTouched() const;  // somebody has played or moved it
  void JoinOthers(bool playing, float seconds, double sent);

  std::optional<PlayedMedia::Length> Ready() const { return Media().Ready(); }
  bool Running() const { return Media().Running(); }
  double Position() const { return Media().Position(); }
  std::optional<double> TryPlace() const;  // none until it is ready
  bool IsAtAnEnd() const;                  // played now, it starts at its beginning
  bool BeginsAnew() const;                 // it does so though the room heard of another place
  // Whether it is where it is for everybody. Who can't keep up leads nobody.
  bool LeadsOthers() const;

 protected:
  const ElementParts& Content() const;
  void WearMedia();

 private:
  void WearSound();
  void TryCatchUp();
  void KeepInStep();
  void Leave();  // the others' step
  void CancelPriming();
  PlayedMedia Media() const;

  mutable Live<ElementParts> parts_;
  float localGain_ = 1;
  Live<MediaPlace> anchor_;  // the last place that was heard of
  Live<MediaPlace> shared_;  // where it is for everybody, while it plays for them
  Live<bool> late_;          // it has yet to begin there
  Live<bool> halted_;        // the last word was a pause or a stop
  Live<InStep> step_;
  Live<double> hold_{-1.0};  // a place to go to once it is ready
  Live<bool> opened_;        // for that
};
