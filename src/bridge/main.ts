declare const __APP_VERSION__: string;
console.log(__APP_VERSION__);
