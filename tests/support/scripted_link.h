#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "GLO/exception.h"
#include "IOL/link.h"

// A link without a device: it keeps what is sent, and plays back what a device would say. When that
// runs out, a wait ends as if its time had passed.
class ScriptedLink_t : public iol::Link_t {
public:
    ScriptedLink_t() : Link_t(cancelRequested, iol::gcDefaultTimeout) {}

    // What the device says without being asked, or in answer to each packet of that id.
    void Says(const iol::Frame_t& frame) { mWaiting.push_back(frame); }
    void Answers(unsigned short id, const std::vector<iol::Frame_t>& frames) {
        mAnswers[id] = frames;
    }

    iol::Frame_t GetFrameWithTimeout(win::Duration_t duration) override {
        waits.push_back(duration);
        if (mWaiting.empty()) {
            throw glo::Timeout_t(__FILE__, __LINE__);
        }
        const iol::Frame_t frame = mWaiting.front();
        mWaiting.pop_front();
        return frame;
    }

    void SendFrameWithTimeout(const iol::Frame_t& frame, win::Duration_t duration) override {
        sent.push_back(frame);
        sendTimeouts.push_back(duration);
        const auto answers = mAnswers.find(frame.Id());
        if (answers != mAnswers.end()) {
            mWaiting.insert(mWaiting.end(), answers->second.begin(), answers->second.end());
        }
    }

    std::uint32_t MaxPacketSize() const override { return maxPacketSize; }

    void ForgetAnswers() { mWaiting.clear(); }

    std::vector<unsigned short> SentIds() const {
        std::vector<unsigned short> ids;
        for (const iol::Frame_t& frame : sent) {
            ids.push_back(frame.Id());
        }
        return ids;
    }

    thr::CancelRequestedFunctor_t cancelRequested;
    std::uint32_t maxPacketSize = 255;
    std::vector<iol::Frame_t> sent;
    std::vector<win::Duration_t> sendTimeouts;
    std::vector<win::Duration_t> waits;

private:
    std::deque<iol::Frame_t> mWaiting;
    std::map<unsigned short, std::vector<iol::Frame_t>> mAnswers;
};

// A frame of that id with those bytes, or with the bytes of values as they are written.
inline iol::Frame_t Frame(unsigned short id, const std::string& bytes = {}) {
    return iol::Frame_t(id, bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

template <typename... Values>
iol::Frame_t FrameOf(unsigned short id, const Values&... values) {
    iol::FrameStream_t stream;
    (stream << ... << values);
    return iol::Frame_t(id, stream);
}

inline std::string BytesOf(const iol::Frame_t& frame) {
    return {frame.Bytes().begin(), frame.Bytes().end()};
}
