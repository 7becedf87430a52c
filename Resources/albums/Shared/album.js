// Keys, swipes, the slide show, and loading ahead. Every page works without it.
'use strict';
(() => {
  const { root, delay, words } = document.currentScript.dataset;
  const [showName, previousName, stopName, nextName] = words.split('|');
  const link = way => document.querySelector(`a[data-go="${way}"]`);
  const go = way => {
    const to = link(way);
    if (to) location.href = to.href;
    return Boolean(to);
  };
  let show = null; // while it runs

  addEventListener('keydown', event => {
    if (show || event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    const way = { ArrowRight: 'next', ArrowLeft: 'previous', Escape: 'sheet' }[event.key];
    if (way && go(way)) event.preventDefault();
  });

  // Calls `turn` with 'next' or 'previous'. Not while the page is enlarged: then a finger moves it.
  const onSwipe = (element, turn) => {
    let from = null;
    element.addEventListener('touchstart', event => {
      const isFree = event.touches.length === 1 && !event.target.closest('.strip') && (!window.visualViewport || visualViewport.scale < 1.05);
      from = isFree ? event.touches[0] : null;
    }, { passive: true });
    element.addEventListener('touchend', event => {
      if (!from) return;
      const x = event.changedTouches[0].clientX - from.clientX, y = event.changedTouches[0].clientY - from.clientY;
      if (Math.abs(x) > 50 && Math.abs(x) > 2 * Math.abs(y)) turn(x < 0 ? 'next' : 'previous');
      from = null;
    });
  };

  const photo = document.querySelector('figure .photo');
  if (photo) {
    onSwipe(document.body, go);
    if (link('next')) {
      photo.classList.add('leads-on');
      photo.addEventListener('click', () => go('next'));
    }
    // The neighbour is there before it is asked for.
    addEventListener('load', () => {
      const next = link('next');
      if (next && next.dataset.ahead) new Image().src = next.dataset.ahead;
    });
  }
  const now = document.querySelector('.strip [aria-current]');
  if (now) {
    const strip = now.closest('.strip');
    strip.scrollLeft = now.offsetLeft - (strip.clientWidth - now.offsetWidth) / 2;
  }

  // --- The slide show: over the page, from the picture that it shows

  const loadPictures = () => new Promise((done, fail) => {
    if (window.albumPictures) return done(albumPictures);
    const script = document.createElement('script');
    script.src = `${root}style/pictures.js`;
    script.onload = () => done(albumPictures);
    script.onerror = fail;
    document.head.append(script);
  });

  class Show {
    constructor(pictures, first) {
      this.pictures = pictures;
      this.number = first;
      this.box = document.createElement('div');
      this.box.className = 'show';
      this.box.tabIndex = -1;
      this.box.setAttribute('role', 'dialog');
      this.box.setAttribute('aria-modal', 'true');
      this.box.setAttribute('aria-label', showName);
      this.controls = document.createElement('div');
      this.controls.className = 'controls';
      for (const [name, path, act] of [
        [previousName, 'M15 5l-7 7 7 7', () => this.turn(-1)],
        [stopName, 'M6 6l12 12M18 6L6 18', () => this.end()],
        [nextName, 'M9 5l7 7-7 7', () => this.turn(1)]]) {
        const button = document.createElement('button');
        button.type = 'button';
        button.setAttribute('aria-label', name);
        button.innerHTML = `<svg viewBox="0 0 24 24" width="24" height="24" aria-hidden="true"><path d="${path}"/></svg>`;
        button.addEventListener('click', act);
        this.controls.append(button);
      }
      this.box.append(this.controls);
      this.onKey = event => this.answerKey(event);
      this.onFullScreen = () => document.fullscreenElement || this.end();
      addEventListener('keydown', this.onKey, true);
      this.box.addEventListener('pointermove', () => this.wake());
      onSwipe(this.box, way => this.turn(way === 'next' ? 1 : -1));

      this.before = document.activeElement;
      document.body.append(this.box);
      document.documentElement.classList.add('shows');
      this.box.focus();
      if (this.box.requestFullscreen)
        this.box.requestFullscreen().then(() => document.addEventListener('fullscreenchange', this.onFullScreen)).catch(() => {});
      if (navigator.wakeLock) navigator.wakeLock.request('screen').then(lock => { this.lock = lock; }).catch(() => {});
      this.wake();
      this.turn(0);
    }

    answerKey(event) {
      const act = { ArrowRight: () => this.turn(1), ArrowLeft: () => this.turn(-1), Escape: () => this.end(),
        ' ': () => this.pause() }[event.key];
      if (!act || (event.key === ' ' && event.target.closest('button'))) return;
      event.preventDefault();
      event.stopPropagation();
      act();
    }

    wake() {
      this.box.classList.add('awake');
      clearTimeout(this.sleep);
      this.sleep = setTimeout(() => this.box.classList.remove('awake'), 2500);
    }

    pause() {
      this.isPaused = !this.isPaused;
      this.box.classList.toggle('paused', this.isPaused);
      this.wait();
    }

    wait() {
      clearTimeout(this.timer);
      if (!this.isPaused) this.timer = setTimeout(() => this.turn(1), Math.max(Number(delay), 800));
    }

    // The old picture stays until the new one is there.
    turn(by) {
      clearTimeout(this.timer);
      this.number = (this.number + by + this.pictures.length) % this.pictures.length;
      const [path, width, height, , title] = this.pictures[this.number];
      const image = new Image(width, height);
      const arrive = () => {
        if (this.next !== image || !show) return; // the person was faster
        for (const old of this.box.querySelectorAll('img')) {
          old.classList.remove('shown');
          setTimeout(() => old.remove(), 1000);
        }
        this.box.prepend(image);
        void image.offsetWidth; // so that it fades in
        image.classList.add('shown');
        this.wait();
        new Image().src = root + this.pictures[(this.number + 1) % this.pictures.length][0];
      };
      this.next = image;
      image.alt = title;
      image.onload = () => (image.decode ? image.decode().catch(() => {}) : Promise.resolve()).then(arrive);
      image.onerror = () => { if (this.next === image) this.wait(); };
      image.src = root + path;
    }

    end() {
      if (show !== this) return;
      show = null;
      clearTimeout(this.timer);
      clearTimeout(this.sleep);
      removeEventListener('keydown', this.onKey, true);
      document.removeEventListener('fullscreenchange', this.onFullScreen);
      if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
      if (this.lock) this.lock.release().catch(() => {});
      document.documentElement.classList.remove('shows');
      this.box.remove();
      if (this.before) this.before.focus();
      // Where it ended, there the person goes on.
      if (photo && this.number !== numberOfPage()) location.href = root + this.pictures[this.number][3];
      const place = document.getElementById(`p${this.number + 1}`);
      if (!photo && place) place.scrollIntoView({ block: 'center' });
    }
  }

  const numberOfPage = () => {
    const first = document.querySelector('[data-picture]');
    return first ? Number(first.dataset.picture) - 1 : 0;
  };
  for (const button of document.querySelectorAll('.play')) {
    button.hidden = false;
    button.addEventListener('click', () => loadPictures().then(pictures => {
      if (!show) show = new Show(pictures, numberOfPage());
    }, () => { button.hidden = true; }));
  }
})();
