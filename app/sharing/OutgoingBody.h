#pragma once

#include <QByteArray>
#include <QIODevice>

// What a POST sends: some bytes, a file, or a file between bytes.
struct HttpBody {
    QByteArray before = {};
    QIODevice *file = nullptr;
    QByteArray after = {};
};

// Qt sends a request again when its connection breaks before the answer. A service that had got all of it by
// then would have it twice, so this can be read only once, and tells how far it came.
class OutgoingBody : public QIODevice {
public:
    explicit OutgoingBody(const HttpBody &parts);

    bool hasBegun() const { return m_read > 0; }
    bool hasGone() const { return hasBegun() && m_read == size(); } // as a whole: it may have arrived
    qint64 size() const override { return m_parts.before.size() + fileSize() + m_parts.after.size(); }
    bool seek(qint64 position) override { return !hasBegun() && QIODevice::seek(position); }

protected:
    qint64 readData(char *data, qint64 most) override;
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    qint64 fileSize() const { return m_parts.file ? m_parts.file->size() : 0; }
    qint64 readPart(char *data, qint64 most);

    const HttpBody m_parts;
    qint64 m_read = 0;
};
