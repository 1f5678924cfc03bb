/** An element that lies in at most one list, and leaves it at no cost. */
export class LinkedNode<Data> {
  prev: LinkedNode<Data> | undefined;
  next: LinkedNode<Data> | undefined;
  list: LinkedList<Data> | undefined;

  constructor(readonly data: Data) {}
}

export class LinkedList<Data> {
  private head_: LinkedNode<Data> | undefined;
  private tail_: LinkedNode<Data> | undefined;
  private size_ = 0;

  /** The capacity is for `isFull` to tell; `insert` takes more. */
  constructor(private readonly capacity_ = Infinity) {}

  size(): number {
    return this.size_;
  }

  isFull(): boolean {
    return this.size_ >= this.capacity_;
  }

  /** Takes the node out of its list and appends it. */
  insert(node: LinkedNode<Data>): void {
    node.list?.remove(node);
    node.list = this;
    node.prev = this.tail_;
    if (this.tail_) this.tail_.next = node;
    else this.head_ = node;
    this.tail_ = node;
    this.size_++;
  }

  remove(node: LinkedNode<Data>): void {
    if (node.prev) node.prev.next = node.next;
    else this.head_ = node.next;
    if (node.next) node.next.prev = node.prev;
    else this.tail_ = node.prev;
    node.prev = node.next = node.list = undefined;
    this.size_--;
  }

  search(filter: (data: Data) => boolean): LinkedNode<Data> | undefined {
    let node = this.head_;
    while (node && !filter(node.data)) node = node.next;
    return node;
  }

  *[Symbol.iterator](): Iterator<LinkedNode<Data>> {
    for (let node = this.head_; node; node = node.next) yield node;
  }
}
