#include "IVImage.h"

#include "DisplayPrefs.h"
#include "ExifKey.h"
#include "FilePreview.h"
#include "IVEditingManager.h"
#include "Image.h"
#include "ImageNews.h"
#include "LibraryPicture.h"
#include "MoviePoster.h"
#include "PDFPicture.h"
#include "RecyclerManager.h"
#include "keywords.h"

#include <algorithm>
#include <climits>

#include <QMimeDatabase>

using KXImageIO::Metadata;

namespace {

QMimeType mimeType(const QString &name)
{
    return QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
}

IVImage::Kind kindOfName(const QString &name)
{
    const QMimeType type = mimeType(name);
    if (type.name().startsWith("image/"))
        return IVImage::Kind::Picture;
    if (type.name().startsWith("video/"))
        return IVImage::Kind::Movie;
    return type.inherits("application/pdf") ? IVImage::Kind::PDF : IVImage::Kind::Other;
}

int number(const Metadata &metadata, uint16_t tag)
{
    const auto found = metadata.getTag(Metadata::ImageIO, tag);
    return found ? int(found->integer()) : 0;
}

} // namespace

std::shared_ptr<IVImage> IVImage::imageWithPath(const std::filesystem::path &path)
{
    KXFSRef ref = KXFSRef::fsRefForPath(path);
    return ref ? std::make_shared<IVImage>(std::move(ref)) : nullptr;
}

IVImage::IVImage(KXFSRef ref)
    : m_ref(std::move(ref))
{
}

IVImage::Kind IVImage::kind() const
{
    if (m_kind < 0)
        m_kind = int(kindOfName(name()));
    return Kind(m_kind.load());
}

QString IVImage::localizedUTI() const
{
    return mimeType(name()).comment();
}

bool IVImage::isEqualToLinkedImage(const IVImage &other) const
{
    return this == &other || (m_ref == other.m_ref && path() == other.path());
}

IVEditingObject &IVImage::editingObject() const
{
    std::lock_guard lock(m_mutex);
    if (!m_editingObject)
        m_editingObject = IVEditingManager::defaultEditingManager().editingObjectForFSRef(m_ref);
    return *m_editingObject;
}

std::shared_ptr<Picture> IVImage::picture() const
{
    std::lock_guard lock(m_mutex);
    return m_picture.lock();
}

IVImage::State IVImage::state() const
{
    const auto picture = this->picture();
    if (picture)
        return picture->isComplete() ? State::Loaded : State::Loading;
    std::lock_guard lock(m_mutex);
    return m_hasFailed ? State::Failed : State::Unloaded;
}

std::shared_ptr<Picture> IVImage::load(std::optional<QSize> box, std::stop_token stop)
{
    if (auto picture = this->picture(); picture && picture->isComplete())
        return picture;
    // A part of the picture needs more pixels than the whole: all there are.
    if (const Edits::Frame frame = edits().frame(0); box && (frame.crop || frame.angle != 0))
        box = QSize(INT_MAX, INT_MAX);

    std::shared_ptr<Picture> picture;
    int content = 0;
    do {
        content = m_content;
        picture.reset();
        try {
            picture = loadPicture(box, stop);
        } catch (const std::exception &error) {
            qWarning("%s can't be loaded: %s", path().c_str(), error.what());
        }
    } while (content != m_content && !stop.stop_requested()); // the file changed meanwhile
    if (picture && !box && content == m_content)
        picture = offer(picture);
    std::lock_guard lock(m_mutex);
    if (picture && box)
        m_reducedPicture = picture;
    if (picture || !stop.stop_requested())
        m_hasFailed = !picture;
    return picture;
}

std::shared_ptr<Picture> IVImage::loadPicture(std::optional<QSize> box, const std::stop_token &stop)
{
    // Each load has an image of its own, so that one that was given up never spoils the next.
    auto image = std::make_shared<KXImageIO::Image>(path());
    if (box) {
        // The picture may lie on its side.
        const int side = std::max(box->width(), box->height());
        image = image->thumbnailOfSize({side, side}, KXImageIO::ReadingQuality::Thumbnail);
    } else if (DisplayPrefs::sharedPrefs().developRAW()) {
        image->setQuality(KXImageIO::ReadingQuality::Full);
    }
    const auto picture = RecyclerManager::make<LibraryPicture>(image);
    if (!box)
        offer(picture); // what has arrived can be drawn
    if (image->reload(stop)) {
        learn(Kind::Picture, *picture);
        learn(image->metadata());
        return picture;
    }
    retract(picture);
    return stop.stop_requested() ? nullptr : loadOther(image->getImageUTI(), stop);
}

// Loads overlap when one was given up. The first complete picture stays, and is the answer: somebody may hold
// it, and nobody might hold the later one.
std::shared_ptr<Picture> IVImage::offer(const std::shared_ptr<Picture> &picture)
{
    std::shared_ptr<Picture> known; // may be freed here, but not under the lock
    std::lock_guard lock(m_mutex);
    known = m_picture.lock();
    if (known && known->isComplete())
        return known;
    m_picture = picture;
    return picture;
}

// Another load may have taken its place.
void IVImage::retract(const std::shared_ptr<Picture> &picture)
{
    std::lock_guard lock(m_mutex);
    if (!m_picture.owner_before(picture) && !picture.owner_before(m_picture))
        m_picture.reset();
}

// What the image library doesn't read.
std::shared_ptr<Picture> IVImage::loadOther(const std::string &type, const std::stop_token &stop)
{
    Kind kind = this->kind();
    std::shared_ptr<Picture> picture;
    if (type == "com.adobe.pdf" || kind == Kind::PDF) {
        kind = Kind::PDF;
        picture = PDFPicture::open(path());
    } else if (hasFilePreview(path())) {
        picture = filePreview(path());
    } else if (kind == Kind::Movie || mimeType(name()).isDefault()) {
        // Any other name says that the file is no movie.
        kind = Kind::Movie;
        picture = moviePoster(path(), stop);
    }
    if (picture)
        learn(kind, *picture);
    return picture;
}

void IVImage::learn(Kind kind, const Picture &picture)
{
    m_kind = int(kind);
    std::lock_guard lock(m_mutex);
    m_shape = {picture.frameSize(0), picture.frameOrientation(0), picture.numberOfFrames()};
}

void IVImage::learn(const Metadata &metadata) const
{
    const auto keywords = metadata.getTag(KXImageIO::ExifKey("Exif.IPTC.Keywords"));
    editingObject().setOwnValues({
        .rating = std::clamp(number(metadata, Metadata::Rating), 0, 5),
        .keywords =
            keywords ? IVTokenizeString(QString::fromStdString(keywords->valueText())) : QStringList(),
    });
    const QSize size(number(metadata, Metadata::Width), number(metadata, Metadata::Height));
    const int orientation = KXImageIO::FrameContainer::orientationForMetadata(metadata);
    std::lock_guard lock(m_mutex);
    if (m_shape.size.isEmpty())
        m_shape = {size, std::max(orientation, 1), 1};
}

void IVImage::contentChanged()
{
    ++m_content;
    {
        std::lock_guard lock(m_mutex);
        m_picture.reset();
        m_reducedPicture.reset();
        m_hasFailed = false;
        m_shape = {};
        m_metadata.reset();
        m_properties.clear();
    }
    m_kind = -1;
    ImageNews::shared().reportLookChanged(m_ref);
    ImageNews::shared().reportMetadataChanged(m_ref);
}

IVImage::Shape IVImage::shape() const
{
    {
        std::lock_guard lock(m_mutex);
        if (!m_shape.size.isEmpty())
            return m_shape;
    }
    if (const MetadataPtr stored = storedMetadata ? storedMetadata(*this) : nullptr)
        learn(*stored);
    std::lock_guard lock(m_mutex);
    return m_shape;
}

QSize IVImage::size() const
{
    const Shape shape = this->shape();
    if (shape.size.isEmpty())
        return {};
    return pictureGeometry(shape.size, shape.orientation, edits().frame(0)).displayedSize();
}

int IVImage::fileOrientation() const
{
    if (shape().size.isEmpty())
        metadata();
    return shape().orientation;
}

int IVImage::numberOfFrames() const
{
    return shape().numberOfFrames;
}
