/*
 * Hooks the boards into the program's start: they are added to models and surroundings, the board
 * system and its network are booted, and pointer and interface learn when somebody draws.
 */
#include "app/activity/results/NewSession.h"
#include "app/classroom/boards/BoardsOfSpaces.h"
#include "app/classroom/boards/DeletedBoards.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/classroom/boards/WhiteboardNet.h"
#include "app/classroom/boards/WhiteboardSystem.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/scene/Program.h"

using namespace Quelt::Whiteboard;

void StartClassroomBoards(Start& start) {
  start.Loaded(ElementTemplates::AddToAll<BoardsOfModel>);
  start.BeforeFirstScene([] { Surroundings::Stands->Listen(Action<Surroundings&>(&BoardsOfSpaces::AddTo)); });
  // `Deleting` is heard while the thing still stands, so its strokes can be kept before the
  // board's `OnDestroy` makes the network forget them.
  start.BeforeFirstScene([] { RuntimeMadeObject::Deleting->Listen(Action<RuntimeMadeObject&>(&DeletedBoards::Keep)); });
  start.BeforeFirstScene(&WhiteboardSystem::Boot);
  start.BeforeFirstScene(&WhiteboardNet::Boot);
  start.AfterFirstScene([] { Quelt::Creator::NewSession::RoomBegins->Listen(&WhiteboardNet::ForgetLearners); });
  // World clicks are to count as covered while a board has the pointer.
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&WhiteboardDesk::HasPointer); });
  start.BeforeFirstScene(
      [] { Quelt::UI::ScreenPlaces::WindowOpen->Add([] { return WhiteboardDesk::Drawing() != nullptr; }); });
}
