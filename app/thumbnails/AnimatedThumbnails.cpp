#include "AnimatedThumbnails.h"

#include "DisplayPrefs.h"
#include "ThumbnailManager.h"

#include <QPainter>

using namespace std::chrono_literals;

AnimatedThumbnails::AnimatedThumbnails(QObject *parent)
    : QObject(parent)
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(500ms);
    connect(&m_rest, &QTimer::timeout, this, &AnimatedThumbnails::loadVisible);
    connect(&ImageManager::shared(), &ImageManager::loaded, this, &AnimatedThumbnails::loaded);
    // Only its thumbnail tells that a picture animates, and that may come after the rest.
    connect(&ThumbnailManager::shared(), &ThumbnailManager::available, this, [this](const auto &image) {
        if (!m_rest.isActive() && !playerOf(image) && image->animates())
            loadVisible();
    });
}

void AnimatedThumbnails::setVisibleImages(const ImageList &images)
{
    m_visible = images;
    m_rest.start();
}

void AnimatedThumbnails::loadVisible()
{
    auto before = std::exchange(m_players, {});
    for (const auto &image : std::as_const(m_visible)) {
        if (auto known = before.extract(image->fsRef())) {
            m_players.insert(std::move(known));
        } else if (image->animates()) {
            m_players[image->fsRef()].request = ImageManager::shared().preloadImage(image);
            if (image->state() == IVImage::State::Loaded)
                loaded(image);
        }
    }
}

void AnimatedThumbnails::loaded(const std::shared_ptr<IVImage> &image)
{
    Player *player = playerOf(image);
    const auto picture = image->picture();
    if (!player || player->drawable || !picture || !picture->animates())
        return;
    player->drawable = std::make_unique<IVImageDrawable>(image, picture);
    connect(player->drawable.get(), &IVImageDrawable::ready, this, [this, image] { Q_EMIT changed(image); });
    const bool playsByItself = DisplayPrefs::sharedPrefs().selectedAnimateImageFrequencyTag() != -1;
    player->drawable->setAnimating(m_wishes.value(image->fsRef(), playsByItself));
}

bool AnimatedThumbnails::animates(const std::shared_ptr<IVImage> &image) const
{
    const Player *player = playerOf(image);
    return player && player->drawable;
}

bool AnimatedThumbnails::isAnimating(const std::shared_ptr<IVImage> &image) const
{
    return animates(image) && playerOf(image)->drawable->isAnimating();
}

void AnimatedThumbnails::setAnimating(const std::shared_ptr<IVImage> &image, bool isAnimating)
{
    if (!animates(image))
        return;
    m_wishes[image->fsRef()] = isAnimating;
    playerOf(image)->drawable->setAnimating(isAnimating);
    Q_EMIT changed(image);
}

// Until a new frame is there, the last one stays.
QPixmap AnimatedThumbnails::pixmap(const std::shared_ptr<IVImage> &image, QSize size)
{
    if (!animates(image) || size.isEmpty())
        return {};
    Player &player = *playerOf(image);
    QPixmap frame(size);
    frame.fill(Qt::transparent);
    {
        QPainter painter(&frame);
        player.drawable->paint(painter, frame.rect(), frame.rect());
    }
    if (player.drawable->isSharp())
        player.frame = frame;
    return player.frame;
}

AnimatedThumbnails::Player *AnimatedThumbnails::playerOf(const std::shared_ptr<IVImage> &image)
{
    const auto found = m_players.find(image->fsRef());
    return found != m_players.end() ? &found->second : nullptr;
}

const AnimatedThumbnails::Player *AnimatedThumbnails::playerOf(const std::shared_ptr<IVImage> &image) const
{
    return const_cast<AnimatedThumbnails *>(this)->playerOf(image);
}
