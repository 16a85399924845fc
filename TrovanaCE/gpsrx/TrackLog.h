// Records where the car has been: one file a day in the folder Tracks, in the OziExplorer track point format 2.1. It
// also reads track files back, today's included. Core thread only.
//
// Points are written in batches of 50, and the disk has them all at each stop. An operation that writes returns false when
// the file can't be opened or written; the error log tells the first of a run of such failures, and the next point tries
// again.
#pragma once

#include "TrUtils/files/UtilFile.h"
#include "gpsrx/TrackReader.h"

class TrackLog {
public:
  TrackLog();
  ~TrackLog() { CloseTrackFile(); }

  // The user switches recording on and off.
  bool UserStarted();
  bool UserStopped();
  bool IsRecording() const { return recording_; }
  // The receiver is switched on and off; the latter breaks the track. Both are false while nothing is recorded.
  bool GpsStarted();
  bool GpsStopped();
  // The quality is an HDOP or a GpsFixStatus. False also when there is nothing to write: no recording, no receiver, or no
  // new position.
  bool WriteTrackPoint(double latitude, double longitude, float quality, int32_t altitudeM);
  // The car stands, and its power may go with the ignition. What it has driven since the last stop is then on the disk.
  void OnStop();

  // Goes in front of the names of the day files, to tell the tracks of several people apart.
  void SetNamePrefix(std::u16string_view prefix) { namePrefix_ = prefix; }
  // Ends with a backslash.
  const std::u16string& GetFolder() const { return folder_; }
  std::u16string TodayFileName() const;
  // The day file that was opened last.
  std::u16string FilePath() const { return folder_ + fileName_; }

  // Replaces the tracks by those of the file; false, and they stay, when it can't be read. The current track stops growing.
  bool ReadTrackFile(std::u16string_view path);
  const std::vector<TrackRecord>& GetTracks() const { return tracks_; }
  // Reads the day file that was opened last. Its last record becomes the current track, which grows with each new point.
  bool LoadCurrentTrack();
  const TrackRecord& GetCurrentTrack() const { return currentTrack_; }
  bool IsKeepingInMemory() const { return keepInMemory_; }

private:
  bool OpenTrackFile();
  bool CloseTrackFile();
  bool WriteLastPoint(bool isBreak);
  bool Checked(bool written);
  bool Sync() { return Checked(platform::SyncFile(file_.Stream())); }

  UtilFile file_;
  std::u16string folder_;
  std::u16string fileName_;
  std::u16string namePrefix_;
  int linesSinceFlush_ = 0;
  bool recording_ = false;
  bool failureLogged_ = false;
  TrackPoint lastPoint_;
  TrackPoint lastStop_;

  std::vector<TrackRecord> tracks_;
  TrackRecord currentTrack_;
  bool keepInMemory_ = false;
};
