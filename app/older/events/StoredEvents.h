#pragma once
#include <deque>

#include "app/older/events/QueltEventTrigger.h"
#include "app/older/events/QueltEventsScenarios.h"

namespace Quelt::Creator {

// How the backend keeps older events and tasks.
struct TargetObject {
  std::string targetEvent, targetId, AdditionalTarget, AdditionalTargetName;
  FIELDS(targetEvent, targetId, AdditionalTarget, AdditionalTargetName)
};
struct PostEvent {
  std::string id, eventName, groupName, description, trigger, mainObjectId;
  std::vector<TargetObject> targetObjects;
  std::deque<bool> isEvent;  // of each step; beyond its end they are conditions
  bool deleteOnTrigger = false, hideOnStart = false, isStarted = false;
  FIELDS(id, eventName, groupName, description, trigger, mainObjectId, targetObjects, isEvent, deleteOnTrigger,
         hideOnStart, isStarted)

  static PostEvent Of(const QueltEventTrigger& event);
  QueltEventTrigger Live() const;
};
struct PostEvents {
  std::string sceneId, tpId;
  std::optional<std::string> totalPages, page;
  std::optional<std::vector<Json>> events, before;  // when saving: also as they were stored, as far as one knows
  FIELDS(sceneId, tpId, totalPages, page, events, UnlessNull(before))
};

struct PostTask {
  std::string eventid;
  int order = 0, duration = 0;
  FIELDS(eventid, order, duration)
};
struct PostTasks {
  std::string sceneId, tpId;
  std::optional<std::vector<Json>> tasks, before;
  FIELDS(sceneId, tpId, tasks, UnlessNull(before))
};

// A scene's events and tasks. Records that can't be read are kept as they came, and written again.
struct StoredEvents {
  std::vector<QueltEventTrigger> events;
  std::vector<QueltEventTriggerTimed> tasks;
  std::vector<Json> oddEvents, oddTasks;

  void AddEvents(const std::vector<Json>& records);
  void AddTasks(const std::vector<Json>& records);
  std::vector<Json> EventRecords() const;
  std::vector<Json> TaskRecords() const;
};

}  // namespace Quelt::Creator
