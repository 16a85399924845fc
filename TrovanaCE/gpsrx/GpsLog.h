// Two logs for whoever studies the car's movement, in the folder GpsLog: every stored fix as a GpsFixRecord (.blog), and
// every computed read-out as a line (.log). They are written only when trace.xml in the program's folder, which must be
// UTF-16, says <trace><location AllowLog="1"/></trace> at the start.
//
// GpsState calls all of it under its lock.
#pragma once

#include "TrUtils/files/UtilFile.h"
#include "gpsrx/GpsFix.h"

class TrResCatalog;

class GpsLog {
public:
  explicit GpsLog(const TrResCatalog* catalog) : catalog_(catalog) {}

  void LoadConfig();
  void WriteBinary(const GpsFixRecord& record);
  void WriteText(uint32_t fixCount, const GpsFixRecord& position, double ageMs, double stepMs, double latStep,
                 double lonStep);

private:
  const TrResCatalog* catalog_;
  bool allowLog_ = false;
  UtilFile binary_;
  UtilFile text_;
};
