#pragma once

class Backend;

void AddSessions(Backend& backend);  // what people do in rooms, for reports
